import { ConsoleApi } from '../../../api/index.ts'
import type { UserRecord } from '../../../contracts/accounts/user-record.ts'
import { initialBalanceFields } from '../../../contracts/funds/money.ts'
import { ensure } from '../../../contracts/readers.ts'
import type { Step } from '../../../session/session-scope.ts'
import { Field, Input } from '../../../ui/controls/Field.tsx'
import { Switch } from '../../../ui/controls/Switch.tsx'
import { Note } from '../../../ui/status/Note.tsx'
import { AccountDialog, type DialogEnds } from '../dialogs/AccountDialog.tsx'
import { defaultExpiryDate, expiryDate } from '../shared/account-list.ts'
import { updateAccount } from '../shared/account-writes.ts'
import { PasswordField } from '../shared/PasswordField.tsx'
import type { CreateAccount } from '../shared/use-account-creation.ts'
import { useChanges, useFormValues } from '../shared/use-form-values.ts'
import { AGENTS } from './agents.ts'

interface AgentFormProps extends DialogEnds {
  /** The operator has media placement, and so can hand it on. */
  mediaOn: boolean
}

const BALANCE_HINT =
  '平台直接入账，不占用平台余额；代理商给下级开户分配时从这里扣除。留空表示不分配。'

export function CreateAgentDialog({
  mediaOn,
  onCreate,
  ...ends
}: AgentFormProps & { onCreate: CreateAccount }) {
  const { values, text, toggle } = useFormValues(() => ({
    username: '',
    password: '',
    expiresAt: defaultExpiryDate(),
    allowPartner: true,
    officialMediaEnabled: true,
    initialCredit: '',
    initialMedia: '',
  }))
  const getsMedia = mediaOn && values.officialMediaEnabled

  const send = (step: Step) => {
    const { password, expiresAt, allowPartner, officialMediaEnabled, initialCredit } = values
    const username = values.username.trim()
    ensure(username !== '' && password.trim() !== '', '请输入用户名和密码')
    const agent = {
      username,
      password,
      expiresAt,
      allowPartner,
      ...(mediaOn && { officialMediaEnabled }),
      ...initialBalanceFields({
        initialCredit,
        initialMedia: getsMedia ? values.initialMedia : '',
      }),
    }
    return onCreate(step, agent, ConsoleApi.createAgent)
  }

  return (
    <AccountDialog
      title="创建代理商"
      send={send}
      failure="创建失败"
      button={{ label: '创建', running: '创建中...' }}
      {...ends}
    >
      <Field label="用户名">
        <Input data-autofocus autoComplete="off" placeholder="请输入用户名" {...text('username')} />
      </Field>
      <PasswordField {...text('password')} />
      <Field label="账号有效期" hint="到期后代理商禁止登录；本系统账号均需设置有效期，默认一年。">
        <Input type="date" {...text('expiresAt')} />
      </Field>
      <div className="flex flex-wrap gap-x-6 gap-y-2">
        <Switch {...toggle('allowPartner')}>可开通合伙人账号</Switch>
        {mediaOn && <Switch {...toggle('officialMediaEnabled')}>开通媒体投放</Switch>}
      </div>
      <Field label="初始算力" hint={!getsMedia && BALANCE_HINT}>
        <Input inputMode="decimal" placeholder="0.00" {...text('initialCredit')} />
      </Field>
      {getsMedia && (
        <Field label="初始媒体余额" hint={BALANCE_HINT}>
          <Input inputMode="decimal" placeholder="0.00" {...text('initialMedia')} />
        </Field>
      )}
    </AccountDialog>
  )
}

export function EditAgentDialog({
  agent,
  mediaOn,
  ...ends
}: AgentFormProps & { agent: UserRecord }) {
  const { username, allowPartner = true, officialMediaEnabled = true, userCount = 0 } = agent
  const before = { username, expiresAt: expiryDate(agent), allowPartner, officialMediaEnabled }
  const changesTo = useChanges(before)
  const { values, text, toggle } = useFormValues(before)

  const send = (step: Step) => {
    const fields = { ...values, username: values.username.trim() }
    ensure(fields.username !== '', '请输入代理商账号')
    return updateAccount(step, AGENTS, agent.id, changesTo(fields))
  }

  return (
    <AccountDialog
      title={`编辑代理商 - ${username}`}
      send={send}
      failure="修改失败"
      button={{ label: '保存', running: '保存中...' }}
      {...ends}
    >
      <Field label="代理商账号">
        <Input data-autofocus placeholder="请输入代理商账号" {...text('username')} />
      </Field>
      <Field label="账号有效期" hint={`到期后代理商禁止登录；当前已开用户数：${userCount}`}>
        <Input type="date" {...text('expiresAt')} />
      </Field>
      <div className="flex flex-wrap gap-x-6 gap-y-2">
        <Switch {...toggle('allowPartner')}>可开通合伙人账号</Switch>
        {mediaOn && <Switch {...toggle('officialMediaEnabled')}>开通媒体投放</Switch>}
      </div>
      {mediaOn && !values.officialMediaEnabled && (
        <Note>关闭后代理商看不到媒体余额，也不能给下级划拨媒体余额；已有余额保留。</Note>
      )}
    </AccountDialog>
  )
}
