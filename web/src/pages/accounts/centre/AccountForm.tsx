import { useState } from 'react'
import type { AccountDirectory } from '../../../contracts/accounts/account-directory.ts'
import {
  userDisplayName,
  type Role,
  type UserRecord,
} from '../../../contracts/accounts/user-record.ts'
import { Button } from '../../../ui/controls/Button.tsx'
import { CheckBox } from '../../../ui/controls/CheckBox.tsx'
import { InlineForm } from '../../../ui/controls/InlineForm.tsx'
import { Note } from '../../../ui/status/Note.tsx'
import { Panel } from '../shared/Panel.tsx'
import { useChanges, useFormValues } from '../shared/use-form-values.ts'
import {
  blankAccountForm,
  editableFields,
  filledAccountForm,
  getsInitialBalances,
  type AccountFormValues,
} from './account-form.ts'
import { AccountFields } from './AccountFields.tsx'

interface AccountFormProps {
  directory: AccountDirectory
  /** The account to edit; without it one of `role` is created. */
  account?: UserRecord
  role: Role
  saving: boolean
  onSave: (values: AccountFormValues, changes: object) => void
  onCancel: () => void
}

export function AccountForm({
  directory,
  account,
  role,
  saving,
  onSave,
  onCancel,
}: AccountFormProps) {
  const [filled] = useState(() => (account ? filledAccountForm(account) : blankAccountForm(role)))
  const form = useFormValues(filled)
  // Nothing that the record only lacks: the form has filled that in.
  const changesTo = useChanges(editableFields(filled))
  const { values, change } = form
  const createsClient = !account && values.role === 'client'
  const balanceNote = getsInitialBalances(values.role)
    ? '未填写初始额度时，账号算力和媒体余额为 0。'
    : '该角色不分配额度，算力和媒体余额为 0。'

  return (
    <Panel
      title={account ? `编辑账号 · ${userDisplayName(account)}` : '创建账号'}
      description={
        account ? '更新有效期、联系方式与可用功能。' : '选择角色与归属，设置初始登录信息。'
      }
      closeLabel="取消"
      locked={saving}
      onClose={onCancel}
    >
      <InlineForm
        busy={saving}
        onSubmit={() => onSave(values, changesTo(editableFields(values)))}
        onCancel={onCancel}
      >
        <fieldset className="grid min-w-0 gap-4" disabled={saving}>
          <AccountFields form={form} directory={directory} creating={!account} />
          {createsClient && (
            <>
              <Note tone="warning">
                <b>谨慎创建独立客户端账号：</b>
                新客户请创建网页用户，系统会自动开通共用登录名和密码的默认客户端。独立客户端会占用全站唯一的登录名和手机号，一旦误建，该号码将无法再注册同名网页用户。此入口仅用于为已有网页用户追加第二个及以上的客户端账号，创建后须在该网页用户的「统一登录」中关联。
              </Note>
              <CheckBox
                checked={values.acknowledged}
                onChange={(event) => change({ acknowledged: event.target.checked })}
              >
                我已知晓独立客户端会占用登录名与手机号，确认仅用于为已有网页用户追加额外客户端账号。
              </CheckBox>
            </>
          )}
          <div className="vyr-actions justify-between">
            <p className="muted dense">
              {account ? '登录名、角色与归属保持创建时设置。' : balanceNote}
            </p>
            <Button
              type="submit"
              kind="primary"
              busy={saving}
              disabled={createsClient && !values.acknowledged}
            >
              {saving ? '保存中…' : account ? '保存修改' : '确认创建'}
            </Button>
          </div>
        </fieldset>
      </InlineForm>
    </Panel>
  )
}
