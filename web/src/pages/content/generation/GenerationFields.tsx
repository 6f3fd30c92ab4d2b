import { readPlatformStyle, type PlatformStyle } from '../../../contracts/content/article.ts'
import { ARTICLE_COUNT_OPTIONS } from '../../../domain/content.ts'
import { PlatformCatalogue } from '../../../domain/platform-catalogue.ts'
import { useCreditCosts } from '../../../features/prices/credit-costs.ts'
import { Button } from '../../../ui/controls/Button.tsx'
import { Field, Select } from '../../../ui/controls/Field.tsx'

const PLATFORM_STYLE_HINT = '按目标平台调整篇幅与语气；与「目标引擎」不同，不改变所用模型。'

/** A form that the page holds: it reports every change as the fields that changed. */
export interface FormProps<Values> {
  value: Values
  onChange: (change: Partial<Values>) => void
}

interface PlatformStyleSelectProps {
  value: PlatformStyle
  onChange: (style: PlatformStyle) => void
  hint?: string
}

export function PlatformStyleSelect({
  value,
  onChange,
  hint = PLATFORM_STYLE_HINT,
}: PlatformStyleSelectProps) {
  return (
    <Field label="投稿平台风格" hint={hint}>
      <Select value={value} onChange={(event) => onChange(readPlatformStyle(event.target.value))}>
        <option value="">不指定（通用写法）</option>
        {PlatformCatalogue.map(({ key, name }) => (
          <option key={key} value={key}>
            {name}
          </option>
        ))}
      </Select>
    </Field>
  )
}

export function ArticleCountSelect({ value, onChange }: FormProps<{ articleCount: number }>) {
  return (
    <Field label="生成篇数">
      <Select
        value={value.articleCount}
        onChange={(event) => onChange({ articleCount: Number(event.target.value) })}
      >
        {ARTICLE_COUNT_OPTIONS.map((count) => (
          <option key={count} value={count}>{`${count}篇`}</option>
        ))}
      </Select>
    </Field>
  )
}

export function GenerationCostHint({ count }: { count: number }) {
  return <span className="num">{`（消耗${count * useCreditCosts().generation}算力）`}</span>
}

interface GenerationFooterProps {
  label: string
  count: number
  disabled?: boolean
  /** Stands at the left. */
  note?: string
}

/** The button that spends the credits, with what it costs. */
export function GenerationFooter({ label, count, disabled, note }: GenerationFooterProps) {
  return (
    <div className="vyr-actions border-t border-line pt-4">
      <p className="cap muted min-w-48 flex-1 wrap-anywhere">{note}</p>
      <Button type="submit" kind="primary" icon="sparkles" disabled={disabled}>
        {label}
        <GenerationCostHint count={count} />
      </Button>
    </div>
  )
}
