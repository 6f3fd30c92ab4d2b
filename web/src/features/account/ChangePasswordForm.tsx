import { useState } from 'react'
import { ConsoleApi } from '../../api/index.ts'
import { Button } from '../../ui/controls/Button.tsx'
import { Card } from '../../ui/layout/Card.tsx'
import { Field, Input } from '../../ui/controls/Field.tsx'
import { InlineMessage } from '../../ui/status/InlineMessage.tsx'
import { NOT_SAID, useAction } from '../../ui/hooks/use-action.ts'

/** The service decides which passwords it takes. This sign-in stays valid, all others end. */
export function ChangePasswordForm() {
  const [oldPassword, setOldPassword] = useState('')
  const [newPassword, setNewPassword] = useState('')
  const { busy, message, run } = useAction(NOT_SAID)

  const change = () =>
    run('密码修改失败', async (step) => {
      await step(() => ConsoleApi.changePassword(oldPassword, newPassword))
      setOldPassword('')
      setNewPassword('')
      return '密码已修改'
    })

  return (
    <Card title="修改密码" description="修改后其它已登录会话会失效" padded>
      <form
        className="grid gap-4 sm:grid-cols-2"
        onSubmit={(event) => {
          event.preventDefault()
          void change()
        }}
      >
        <Field label="当前密码">
          <Input
            type="password"
            autoComplete="current-password"
            required
            value={oldPassword}
            onChange={(event) => setOldPassword(event.target.value)}
          />
        </Field>
        <Field label="新密码">
          <Input
            type="password"
            autoComplete="new-password"
            required
            value={newPassword}
            onChange={(event) => setNewPassword(event.target.value)}
          />
        </Field>
        <div className="vyr-actions col-span-full">
          <Button
            type="submit"
            kind="primary"
            busy={busy}
            disabled={oldPassword === '' || newPassword === ''}
          >
            {busy ? '保存中...' : '保存新密码'}
          </Button>
          <InlineMessage {...message} />
        </div>
      </form>
    </Card>
  )
}
