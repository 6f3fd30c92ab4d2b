import { useState } from 'react'
import { isUnanswered } from '../../../api/write-outcome.ts'
import { ensure } from '../../../contracts/readers.ts'
import type { Step } from '../../../session/session-scope.ts'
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

  const send = async (step: Step) => {
    ensure(password !== '', '请输入新密码')
    try {
      await step(() => onConfirm(password))
    } catch (cause) {
      if (!isUnanswered(cause)) throw cause
      throw new Error('没有收到答复，新密码可能已经生效。可以用同一密码再次确认', { cause })
    }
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
