import type { ReactNode } from 'react'
import { Field, Select } from '../../../ui/controls/Field.tsx'
import { DESIGN_PALETTES, DESIGN_TEMPLATES, type Swatch } from './model/catalogue.ts'
import type { DesignPage } from './model/design.ts'

interface Option {
  value: string
  label: ReactNode
  title?: string
}

interface ChoiceProps {
  label: string
  options: readonly Option[]
  value: string
  disabled?: boolean
  onChange: (value: string) => void
}

export const TEMPLATE_OPTIONS = DESIGN_TEMPLATES.map(({ style, name }) => ({
  value: style,
  label: name,
}))

export const PALETTE_OPTIONS = DESIGN_PALETTES.map((swatch) => ({
  value: swatch.palette,
  label: (
    <>
      <SwatchDot swatch={swatch} />
      {swatch.name}
    </>
  ),
}))

export function pageOptions(pages: readonly Pick<DesignPage, 'slug' | 'title'>[]) {
  return pages.map(({ slug, title }) => ({ value: slug, label: title }))
}

export function SwatchDot({ swatch }: { swatch: Swatch }) {
  return <i className="vyr-design-dot" style={{ background: swatch.accent }} />
}

/** One of several, as buttons that wrap. */
export function Pills({ label, options, value, disabled, onChange }: ChoiceProps) {
  return (
    <div className="flex min-w-0 flex-wrap gap-1.5" role="group" aria-label={label}>
      {options.map((option) => (
        <button
          key={option.value}
          type="button"
          className="vyr-website-pill"
          title={option.title}
          aria-pressed={option.value === value}
          disabled={disabled}
          onClick={() => onChange(option.value)}
        >
          {option.label}
        </button>
      ))}
    </div>
  )
}

/** One of several, as a labelled select. `name` is what it is read out as, if not its label. */
export function Choice({
  label,
  name,
  options,
  onChange,
  ...select
}: ChoiceProps & { name?: string }) {
  return (
    <Field label={label} className="min-w-0">
      <Select
        small
        {...select}
        aria-label={name}
        onChange={(event) => onChange(event.target.value)}
      >
        {options.map((option) => (
          <option key={option.value} value={option.value}>
            {option.label}
          </option>
        ))}
      </Select>
    </Field>
  )
}
