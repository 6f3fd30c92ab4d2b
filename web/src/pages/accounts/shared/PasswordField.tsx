import type { ComponentProps } from 'react'
import { Field, Input } from '../../../ui/controls/Field.tsx'

/** The first password of somebody else's account: the browser must not fill in the operator's own. */
export function PasswordField(props: ComponentProps<typeof Input>) {
  return (
    <Field label="密码">
      <Input type="password" autoComplete="new-password" placeholder="请输入密码" {...props} />
    </Field>
  )
}
