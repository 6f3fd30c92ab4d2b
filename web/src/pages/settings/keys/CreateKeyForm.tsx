import { useState } from 'react'
import type { KeyKind } from '../../../contracts/settings/developer-keys.ts'
import { DAY_MS } from '../../../domain/time/durations.ts'
import { Button } from '../../../ui/controls/Button.tsx'
import { Field, Input } from '../../../ui/controls/Field.tsx'
import type { DeveloperKeys } from './use-developer-keys.ts'

const FORM_TEXTS = {
  article: {
    label: '创建桌面客户端文章同步 Key',
    hint: '名称仅用于区分使用方，例如客户电脑、门店、发布客户端；不是密钥内容。',
    placeholder: '例如：张三的电脑、滨江门店发布客户端',
    button: '创建',
  },
  monitor: { label: '监控 Key 名称', hint: '', placeholder: 'Key 名称', button: '创建 Key' },
}

interface CreateKeyFormProps {
  kind: KeyKind
  defaultName: string
  handle: DeveloperKeys
}

export function CreateKeyForm({ kind, defaultName, handle }: CreateKeyFormProps) {
  const { label, hint, placeholder, button } = FORM_TEXTS[kind]
  const { pending, created } = handle.view
  const [draft, setDraft] = useState<{ name?: string; expiry?: string; after?: string }>({})
  const [firstDay] = useState(() => new Date(Date.now() + DAY_MS).toISOString().slice(0, 10))
  if (created && created.id !== draft.after) setDraft({ after: created.id })
  const { name = defaultName, expiry = '' } = draft

  return (
    <div className="grid max-w-190 sm:grid-cols-[minmax(0,1fr)_auto_auto] items-start gap-3">
      <Field label={label} hint={hint}>
        <Input
          maxLength={200}
          placeholder={placeholder}
          disabled={pending !== undefined}
          value={name}
          onChange={({ target }) => setDraft({ ...draft, name: target.value })}
        />
      </Field>
      <Field label="有效期（可选）">
        <Input
          type="date"
          title="有效期（可选，留空为永不过期）"
          min={firstDay}
          disabled={pending !== undefined}
          value={expiry}
          onChange={({ target }) => setDraft({ ...draft, expiry: target.value })}
        />
      </Field>
      <Button
        soft
        kind="primary"
        icon="plus"
        className="mt-6.5"
        disabled={handle.busy || name.trim() === ''}
        onClick={() => handle.write((manager) => manager.create(name, expiry))}
      >
        {button}
      </Button>
    </div>
  )
}
