import { ConsoleApi } from '../../../api/index.ts'
import type { UserRecord } from '../../../contracts/accounts/user-record.ts'
import { formatAmount, initialBalanceFields } from '../../../contracts/funds/money.ts'
import { ensure } from '../../../contracts/readers.ts'
import { parseUserQuota } from '../../../domain/user-quota.ts'
import { refreshSessionUser } from '../../../features/account/session-refresh.ts'
import type { Step } from '../../../session/session-scope.ts'
import { Field, Input } from '../../../ui/controls/Field.tsx'
import { Note } from '../../../ui/status/Note.tsx'
import { AccountDialog, type DialogEnds } from '../dialogs/AccountDialog.tsx'
import { defaultExpiryDate } from '../shared/account-list.ts'
import type { CreateAccount } from '../shared/use-account-creation.ts'
import { PasswordField } from '../shared/PasswordField.tsx'
import { useFormValues } from '../shared/use-form-values.ts'
import { IndependentModelToggle, PhoneField, QuotaField } from './account-fields.tsx'
import { hasMedia } from './account-views.ts'

const ALLOCATION_LABELS = { initialCredit: '分配算力', initialMedia: '分配媒体余额' }

interface CreateAccountDialogProps extends DialogEnds {
  operator: UserRecord
  /** A partner; otherwise a web user. */
  isPartner: boolean
  onCreate: CreateAccount
}

export function CreateAccountDialog({
  operator,
  isPartner,
  onCreate,
  onDone,
  ...ends
}: CreateAccountDialogProps) {
  const { values, text, toggle } = useFormValues(() => ({
    username: '',
    phone: '',
    password: '',
    expiresAt: defaultExpiryDate(),
    independentModel: false,
    maxUsers: '0',
    initialCredit: '',
    initialMedia: '',
  }))
  const { password, expiresAt, independentModel } = values
  // What was typed into a field that has since been hidden is not sent.
  const allocations = {
    initialCredit: independentModel ? '' : values.initialCredit.trim(),
    initialMedia: values.initialMedia.trim(),
  }

  const send = async (step: Step) => {
    const username = values.username.trim()
    ensure(username !== '' && password.trim() !== '', '请输入账号和密码')
    const balances = initialBalanceFields(allocations, ALLOCATION_LABELS)
    const account = { username, phone: values.phone.trim(), password, expiresAt, ...balances }
    const maxUsers = parseUserQuota(values.maxUsers)
    if (isPartner) {
      const partner = { ...account, independentModel, maxUsers }
      await onCreate(step, partner, ConsoleApi.createPartner)
    } else await onCreate(step, account, ConsoleApi.createUser)
    return { hasAllocated: Object.keys(balances).length > 0 }
  }

  const available = (balance = 0) => `当前可用 ${formatAmount(balance)}；留空表示不分配。`
  const nameLabel = isPartner ? '合伙人账号' : '用户名'
  return (
    <AccountDialog
      title={isPartner ? '创建合伙人' : '创建网页用户'}
      width={600}
      send={send}
      failure="创建失败"
      button={{ label: '创建', running: '创建中...' }}
      {...ends}
      onDone={({ hasAllocated }) => {
        if (hasAllocated) void refreshSessionUser()
        onDone()
      }}
    >
      <div className="vyr-form-grid">
        <Field label={nameLabel}>
          <Input
            data-autofocus
            autoComplete="off"
            placeholder={`请输入${nameLabel}`}
            {...text('username')}
          />
        </Field>
        <PhoneField {...text('phone')} />
        <PasswordField {...text('password')} />
        <Field label="账号有效期" hint="到期后该账号禁止登录；本系统账号均需设置有效期，默认一年。">
          <Input type="date" {...text('expiresAt')} />
        </Field>
        {isPartner && (
          <>
            <QuotaField
              hint="填 0 表示不限制；达到上限后合伙人不能继续创建网页用户。"
              {...text('maxUsers')}
            />
            <IndependentModelToggle
              hint="开启后该合伙人可自行配置 DeepSeek 模型和算力价格；未开启时继承代理商配置。"
              {...toggle('independentModel')}
            />
          </>
        )}
        {!independentModel && (
          <Field label="分配算力" hint={`从你的算力中扣除，${available(operator.creditBalance)}`}>
            <Input inputMode="decimal" placeholder="0.00" {...text('initialCredit')} />
          </Field>
        )}
        {hasMedia(operator) && (
          <Field
            label="分配媒体余额"
            hint={`从你的媒体余额中扣除，${available(operator.mediaBalance)}`}
          >
            <Input inputMode="decimal" placeholder="0.00" {...text('initialMedia')} />
          </Field>
        )}
      </div>
      {(allocations.initialCredit || allocations.initialMedia) && (
        <Note tone="warning">你的余额不足时，账号不会创建。</Note>
      )}
      {!isPartner && (
        <Note>
          创建网页用户后会自动开通默认客户端，客户在网页端与桌面客户端使用同一套账密登录。
        </Note>
      )}
    </AccountDialog>
  )
}
