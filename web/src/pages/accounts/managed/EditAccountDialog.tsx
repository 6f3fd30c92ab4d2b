import type { UserRecord } from '../../../contracts/accounts/user-record.ts'
import { parseUserQuota } from '../../../domain/user-quota.ts'
import type { Step } from '../../../session/session-scope.ts'
import { Field, Input } from '../../../ui/controls/Field.tsx'
import { Note } from '../../../ui/status/Note.tsx'
import { AccountDialog, type DialogEnds } from '../dialogs/AccountDialog.tsx'
import { expiryDate } from '../shared/account-list.ts'
import { updateAccount } from '../shared/account-writes.ts'
import { hasStrayModelMark } from '../shared/model-marks.ts'
import { useChanges, useFormValues } from '../shared/use-form-values.ts'
import { IndependentModelToggle, PhoneField, QuotaField } from './account-fields.tsx'
import { ACCOUNT_VIEWS, type AccountView } from './account-views.ts'

interface EditAccountDialogProps extends DialogEnds {
  operator: UserRecord
  view: AccountView
  account: UserRecord
}

/** Sends only what was changed, so a field that the view doesn't show is never sent. */
export function EditAccountDialog({ operator, view, account, ...ends }: EditAccountDialogProps) {
  const before = {
    username: account.username,
    phone: account.phone ?? '',
    expiresAt: expiryDate(account),
    independentModel: account.independentModel ?? false,
    maxUsers: parseUserQuota(account.maxUsers),
  }
  const changesTo = useChanges(before)
  const { values, text, toggle } = useFormValues({ ...before, maxUsers: String(before.maxUsers) })
  const username = values.username.trim()

  const send = async (step: Step) => {
    const maxUsers = parseUserQuota(values.maxUsers)
    const changes = changesTo({ ...values, username, phone: values.phone.trim(), maxUsers })
    if (Object.keys(changes).length > 0) {
      await updateAccount(step, ACCOUNT_VIEWS[view], account.id, changes)
    }
  }

  return (
    <AccountDialog
      title={`编辑${ACCOUNT_VIEWS[view].subject}`}
      send={send}
      failure="保存失败"
      button={{ label: '保存', running: '保存中...', disabled: username === '' }}
      {...ends}
    >
      <Field label="用户名">
        <Input data-autofocus placeholder="请输入用户名" {...text('username')} />
      </Field>
      <PhoneField {...text('phone')} />
      {view !== 'client' && (
        <Field label="账号有效期" hint="到期后该账号禁止登录；本系统账号均需设置有效期。">
          <Input type="date" {...text('expiresAt')} />
        </Field>
      )}
      {view === 'partner' && (
        <>
          <QuotaField
            hint={`填 0 表示不限制；当前已创建 ${account.userCount ?? 0} 个网页用户。`}
            {...text('maxUsers')}
          />
          <IndependentModelToggle
            hint="开启后该合伙人下的用户使用合伙人模型和算力价格；关闭后继承代理商配置。"
            {...toggle('independentModel')}
          />
        </>
      )}
      {hasStrayModelMark(account) &&
        (operator.role === 'agent' ? (
          <IndependentModelToggle
            hint="此网页用户带有独立模型 API 标记（界面无模型配置页）。代理商可关闭该标记以恢复渠道模型；不能重新开启。"
            {...toggle('independentModel')}
          />
        ) : (
          <Note tone="warning">
            此用户带有独立模型 API 标记。合伙人不能开关该字段；请联系代理商关闭，或由平台处理。
          </Note>
        ))}
    </AccountDialog>
  )
}
