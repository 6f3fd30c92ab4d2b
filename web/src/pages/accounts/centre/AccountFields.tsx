import type { AccountDirectory } from '../../../contracts/accounts/account-directory.ts'
import { ROLE_LABELS } from '../../../contracts/accounts/roles.ts'
import {
  userDisplayName,
  type Role,
  type UserRecord,
} from '../../../contracts/accounts/user-record.ts'
import { CheckBox } from '../../../ui/controls/CheckBox.tsx'
import { Field, Input, Select } from '../../../ui/controls/Field.tsx'
import { focusOnMount } from '../../../ui/focus/focus-on-mount.ts'
import type { FormValues } from '../shared/use-form-values.ts'
import {
  belongsToAgent,
  blankAccountForm,
  getsInitialBalances,
  isChannel,
  type AccountFormValues,
} from './account-form.ts'

interface AccountFieldsProps {
  form: FormValues<AccountFormValues>
  directory: AccountDirectory
  creating: boolean
}

const CHANNEL_SWITCHES = [
  ['independentModel', '使用独立模型配置'],
  ['officialMediaEnabled', '开通媒体投放（媒体余额与划拨）'],
] as const

const SWITCHES = {
  user: [
    ['allowWebsite', '允许使用 AI 官网'],
    ['officialMediaEnabled', '允许媒体投放'],
    ['manualPublishConfirm', '发布前人工确认'],
    ['independentModel', '独立模型 API 标记（无界面配置页；缺配置则生成 503）'],
  ],
  agent: CHANNEL_SWITCHES,
  partner: CHANNEL_SWITCHES,
  client: [],
  platform: [],
} as const

/** The browser checks these fields before the form is sent. */
export function AccountFields({ form, directory, creating }: AccountFieldsProps) {
  const { values, text, change } = form
  const { role, username, password, phone } = values
  const chooseRole = (chosen: Role) =>
    change({ ...blankAccountForm(chosen), username, password, phone })

  return (
    <div className="grid items-start gap-4 sm:grid-cols-2 wide:grid-cols-3">
      <Field label="账号角色">
        <Select
          value={role}
          disabled={!creating}
          onChange={(event) => chooseRole(event.target.value as Role)}
        >
          {(creating ? directory.creatableRoles : [role]).map((option) => (
            <option key={option} value={option}>
              {ROLE_LABELS[option]}
            </option>
          ))}
        </Select>
      </Field>
      <Field label="登录名">
        <Input
          ref={creating ? focusOnMount : undefined}
          required
          minLength={3}
          maxLength={64}
          autoComplete="off"
          placeholder="例如：华东代理"
          disabled={!creating}
          {...text('username')}
        />
      </Field>
      {creating && (
        <Field label="初始密码">
          <Input
            type="password"
            required
            minLength={8}
            maxLength={128}
            autoComplete="new-password"
            placeholder="至少 8 位"
            {...text('password')}
          />
        </Field>
      )}
      <Field label="联系电话">
        <Input type="tel" maxLength={30} autoComplete="off" placeholder="选填" {...text('phone')} />
      </Field>
      <Field label="有效期至">
        <Input type="date" required {...text('expiresAt')} />
      </Field>
      {role === 'client' && (
        <Field
          label="每个平台账号上限"
          hint="每台电脑分别计算，默认每个平台 1 个。降低上限不解绑已有账号，本机超额时暂停新增。"
        >
          <Input
            type="number"
            required
            min={1}
            max={100}
            step={1}
            {...text('platformAccountLimit')}
          />
        </Field>
      )}
      {isChannel(role) && (
        <Field label="有效网页用户上限" hint="0 表示不限，停用或到期的用户不占额度">
          <Input type="number" required min={0} max={1_000_000} step={1} {...text('maxUsers')} />
        </Field>
      )}
      {creating && <CreationFields form={form} parents={directory.parents} />}
      <div className="col-span-full flex flex-wrap gap-x-6 gap-y-2 empty:hidden">
        {SWITCHES[role].map(([name, label]) => (
          <CheckBox
            key={name}
            checked={values[name]}
            onChange={(event) => change({ [name]: event.target.checked })}
          >
            {label}
          </CheckBox>
        ))}
      </div>
    </div>
  )
}

/** Owners and balances are only set once. */
function CreationFields({
  form,
  parents,
}: Pick<AccountFieldsProps, 'form'> & { parents: UserRecord[] }) {
  const { values, text, change } = form
  const { role, agentId, partnerId } = values
  const partners = parents.filter(
    (parent) => parent.role === 'partner' && (agentId === '' || parent.agentId === agentId),
  )
  const choosePartner = (id: string) => {
    const partner = partners.find((one) => one.id === id)
    change({ partnerId: id, agentId: partner ? (partner.agentId ?? '') : agentId })
  }

  return (
    <>
      {belongsToAgent(role) && (
        <Field label="所属代理商">
          <Select
            value={agentId}
            onChange={(event) => change({ agentId: event.target.value, partnerId: '' })}
          >
            <option value="">平台直属</option>
            <AccountOptions accounts={parents.filter((parent) => parent.role === 'agent')} />
          </Select>
        </Field>
      )}
      {getsInitialBalances(role) && (
        <>
          <Field label="初始算力">
            <Input inputMode="decimal" placeholder="0.00" {...text('initialCredit')} />
          </Field>
          <Field label="初始媒体余额" hint="平台直接入账，留空表示不分配">
            <Input inputMode="decimal" placeholder="0.00" {...text('initialMedia')} />
          </Field>
        </>
      )}
      {role === 'user' && (
        <Field label="所属合伙人">
          <Select value={partnerId} onChange={(event) => choosePartner(event.target.value)}>
            <option value="">直属用户</option>
            <AccountOptions accounts={partners} />
          </Select>
        </Field>
      )}
    </>
  )
}

export function AccountOptions({ accounts }: { accounts: readonly UserRecord[] }) {
  return accounts.map((account) => (
    <option key={account.id} value={account.id}>
      {userDisplayName(account)}
    </option>
  ))
}
