import type { ReactNode } from 'react'
import { Button } from '../../../../ui/controls/Button.tsx'
import { Field, Input, Select } from '../../../../ui/controls/Field.tsx'
import { Options } from '../../../../ui/controls/Options.tsx'
import { textFields } from '../../../../ui/controls/text-fields.ts'
import { NEW_PROVINCE, NEW_TIER, type RuleForm } from './pricing-rule.ts'

const KINDS = { percent: '按百分比', tiers: '按价格阶梯', province: '按省份' }
const MAX_TIERS = 20
const MAX_PROVINCES = 40

interface RuleFieldsProps {
  form: RuleForm
  onChange: (form: RuleForm) => void
}

export function RuleFields({ form, onChange }: RuleFieldsProps) {
  const field = textFields(form, onChange)
  return (
    <>
      <div className="vyr-form-grid">
        <Field label="调整方式">
          <Select {...field('kind')}>
            <Options of={KINDS} />
          </Select>
        </Field>
        {form.kind === 'percent' && (
          <Field label="加价比例（%）">
            <Input inputMode="decimal" maxLength={8} {...field('percent')} />
          </Field>
        )}
      </div>
      {form.kind === 'tiers' && (
        <RuleRows
          rows={form.tiers}
          onChange={(tiers) => onChange({ ...form, tiers })}
          fields={tierFields}
          adding={{ label: '添加区间', row: NEW_TIER, max: MAX_TIERS }}
          removeLabel="删除最后一档"
          note="区间含两端，不能重叠。不封顶的一档只能放在最后。"
        />
      )}
      {form.kind === 'province' && (
        <RuleRows
          rows={form.provinces}
          onChange={(provinces) => onChange({ ...form, provinces })}
          fields={provinceFields}
          adding={{ label: '添加省份', row: NEW_PROVINCE, max: MAX_PROVINCES }}
          removeLabel="删除最后一条"
          note="地区按原文精确匹配。全国只匹配地区就是全国的媒体，一个省可以同时填写百分比和固定差价。"
        />
      )}
    </>
  )
}

interface RuleRowsProps<Row> {
  rows: Row[]
  onChange: (rows: Row[]) => void
  fields: (row: Row, onChange: (row: Row) => void) => ReactNode
  adding: { label: string; row: Row; max: number }
  removeLabel: string
  note: string
}

function RuleRows<Row>({ rows, onChange, fields, adding, removeLabel, note }: RuleRowsProps<Row>) {
  return (
    <div className="grid gap-3">
      {rows.map((row, index) => (
        // Rows come and go only at the end.
        <div key={index} className="grid auto-cols-fr grid-flow-col gap-3">
          {fields(row, (edited) => onChange(rows.with(index, edited)))}
        </div>
      ))}
      <div className="vyr-actions" data-quick>
        <Button
          small
          icon="plus"
          disabled={rows.length >= adding.max}
          onClick={() => onChange([...rows, adding.row])}
        >
          {adding.label}
        </Button>
        {rows.length > 1 && (
          <Button small kind="quiet" onClick={() => onChange(rows.slice(0, -1))}>
            {removeLabel}
          </Button>
        )}
      </div>
      <p className="muted cap">{note}</p>
    </div>
  )
}

function tierFields(tier: typeof NEW_TIER, onChange: (tier: typeof NEW_TIER) => void) {
  const field = textFields(tier, onChange)
  return (
    <>
      <Field label="下限（元）">
        <Input inputMode="decimal" {...field('min')} />
      </Field>
      <Field label="上限（元）">
        <Input inputMode="decimal" placeholder="留空表示不封顶" {...field('max')} />
      </Field>
      <Field label="方式">
        <Select {...field('mode')}>
          <Options of={{ percent: '百分比', fixed: '固定差价' }} />
        </Select>
      </Field>
      <Field label={tier.mode === 'percent' ? '比例（%）' : '差价（元）'}>
        <Input inputMode="decimal" {...field('value')} />
      </Field>
    </>
  )
}

function provinceFields(row: typeof NEW_PROVINCE, onChange: (row: typeof NEW_PROVINCE) => void) {
  const field = textFields(row, onChange)
  return (
    <>
      <Field label="省份">
        <Input maxLength={100} placeholder="与地区完全一致，例如 河南" {...field('area')} />
      </Field>
      <Field label="比例（%）">
        <Input inputMode="decimal" {...field('percent')} />
      </Field>
      <Field label="固定差价（元）">
        <Input inputMode="decimal" {...field('fixed')} />
      </Field>
    </>
  )
}
