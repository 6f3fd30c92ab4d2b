import type { AdminMediaResource } from '../../../contracts/official-media/catalog.ts'
import { MEDIA_CATEGORIES } from '../../../contracts/official-media/labels.ts'
import { CheckBox } from '../../../ui/controls/CheckBox.tsx'
import { Field, Input, Select, TextArea } from '../../../ui/controls/Field.tsx'
import { Options } from '../../../ui/controls/Options.tsx'
import { textFields } from '../../../ui/controls/text-fields.ts'
import { yuan } from '../media-widgets.tsx'
import { computeSalePrice, type ResourceDraft } from './resource-draft.ts'

export type ResourceForm = ReturnType<typeof formOf>

/** `draft` is what was typed earlier and never got into the catalogue. */
export function formOf(resource: AdminMediaResource | undefined, draft?: ResourceDraft) {
  const shown = draft ?? resource
  const category: string = shown?.category ?? 'news'
  return {
    category,
    name: shown?.name ?? '',
    platform: shown?.platform ?? '',
    area: shown?.area ?? '',
    /** Typed for a new medium; the price of an existing one follows from its cost and markup. */
    amount: draft?.amount ?? '',
    percent: '0',
    fixed: resource?.markup ?? '0.00',
    remark: shown?.remark ?? '',
    caseLink: shown?.caseLink ?? '',
    entranceLink: shown?.entranceLink ?? '',
    enabled: shown?.enabled ?? true,
  }
}

/** The form on a medium that has changed meanwhile. What the user has edited stays. */
export function rebaseForm(
  typed: ResourceForm,
  seen: AdminMediaResource,
  stored: AdminMediaResource,
): ResourceForm {
  const before: Record<string, unknown> = formOf(seen)
  const edits = Object.entries(typed).filter(([name, value]) => value !== before[name])
  return { ...formOf(stored), ...Object.fromEntries(edits) }
}

interface ResourceFieldsProps {
  resource: AdminMediaResource | undefined
  form: ResourceForm
  onChange: (form: ResourceForm) => void
}

export function ResourceFields({ resource, form, onChange }: ResourceFieldsProps) {
  const field = textFields(form, onChange)
  const price = resource && computeSalePrice(resource.purchase, form)
  return (
    <div className="vyr-form-grid">
      <Field label="媒体名称">
        <Input data-autofocus maxLength={200} {...field('name')} />
      </Field>
      <Field label="媒体分类">
        <Select {...field('category')}>
          <Options of={MEDIA_CATEGORIES} />
        </Select>
      </Field>
      <Field label="所属平台">
        <Input maxLength={100} {...field('platform')} />
      </Field>
      <Field label="地区">
        <Input maxLength={100} {...field('area')} />
      </Field>
      {resource ? (
        <div className="vyr-evidence col-span-full grid grid-cols-3 items-end gap-3">
          <p className="soft dense col-span-full">
            {`采购价 ${yuan(resource.purchase)}，当前差价 ${yuan(resource.markup)}。`}
            售价按采购价重新计算：先按比例加价并向上取整到元，再加固定差价；比例为 0 时不取整。
          </p>
          <Field label="加价比例（%）">
            <Input inputMode="decimal" maxLength={8} {...field('percent')} />
          </Field>
          <Field label="固定差价（元）">
            <Input inputMode="decimal" maxLength={12} {...field('fixed')} />
          </Field>
          <output className="num pb-1.5 text-right font-semibold">
            {price ? `售价 ${yuan(price)}` : '售价无法计算'}
          </output>
        </div>
      ) : (
        <Field label="价格（元）">
          <Input inputMode="decimal" maxLength={13} {...field('amount')} />
        </Field>
      )}
      <Field label="媒体说明" className="col-span-full">
        <TextArea rows={2} maxLength={1000} {...field('remark')} />
      </Field>
      <Field label="案例链接">
        <Input type="url" maxLength={2048} {...field('caseLink')} />
      </Field>
      <Field label="入口链接">
        <Input type="url" maxLength={2048} {...field('entranceLink')} />
      </Field>
      <CheckBox
        className="col-span-full"
        checked={form.enabled}
        onChange={({ target }) => onChange({ ...form, enabled: target.checked })}
      >
        启用此媒体，允许用户获取报价
      </CheckBox>
    </div>
  )
}
