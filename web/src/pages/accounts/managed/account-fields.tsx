import type { ComponentProps } from 'react'
import { Field, Input } from '../../../ui/controls/Field.tsx'
import { Switch } from '../../../ui/controls/Switch.tsx'

type Hinted<Props> = Props & { hint: string }

export function PhoneField(props: ComponentProps<typeof Input>) {
  return (
    <Field label="手机号">
      <Input type="tel" autoComplete="off" placeholder="请输入手机号，可用于登录" {...props} />
    </Field>
  )
}

export function QuotaField({ hint, ...props }: Hinted<ComponentProps<typeof Input>>) {
  return (
    <Field label="可创建用户数量" hint={hint}>
      <Input type="number" min={0} step={1} {...props} />
    </Field>
  )
}

export function IndependentModelToggle({ hint, ...props }: Hinted<ComponentProps<typeof Switch>>) {
  return (
    <div className="grid justify-items-start gap-1">
      <Switch {...props}>开启独立模型</Switch>
      <small className="cap muted">{hint}</small>
    </div>
  )
}
