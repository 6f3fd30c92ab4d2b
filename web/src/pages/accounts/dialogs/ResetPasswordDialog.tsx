import { useState } from 'react'
import { ensure } from '../../../contracts/readers.ts'
import { Field, Input } from '../../../ui/controls/Field.tsx'
import { AccountDialog, type DialogEnds } from './AccountDialog.tsx'

interface ResetPasswordDialogProps extends DialogEnds {
  /** What the account is, such as "代理商". */
  subjectLabel: string
  username: string
  onConfirm: (password: string) => Promise<unknown>
}

/** The service decides which passwords it takes. */
export function ResetPasswordDialog(props: ResetPasswordDialogProps) {
  const { subjectLabel, username, onConfirm, ...ends } = props
  const [password, setPassword] = useState('')

  const send = () => {
    ensure(password !== '', '请输入新密码')
    return onConfirm(password)
  }

  return (
    <AccountDialog
      title={`重置密码 - ${username}`}
      width={440}
      send={send}
      failure="重置失败"
      button={{ label: '确定', running: '重置中...', icon: 'key-round' }}
      {...ends}
    >
      <Field label="请输入新密码" hint={`8 至 128 位；重置后该${subjectLabel}需重新登录。`}>
        <Input
          data-autofocus
          type="password"
          autoComplete="new-password"
          value={password}
          onChange={(event) => setPassword(event.target.value)}
        />
      </Field>
    </AccountDialog>
  )
}
