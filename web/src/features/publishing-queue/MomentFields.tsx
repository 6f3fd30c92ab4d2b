import type { KeyboardEventHandler } from 'react'
import type { PublishMoment } from '../../api/calls/publish-tasks.ts'
import { beijingFields, fromBeijingFields } from '../../domain/time/beijing-time.ts'
import { Field, Input } from '../../ui/controls/Field.tsx'

interface MomentFieldsProps {
  value: PublishMoment
  onChange: (value: PublishMoment) => void
  labels?: readonly [date: string, time: string]
  /** For screen readers, where the labels need what stands around them. */
  names?: readonly [date: string, time: string]
  disabled?: boolean
  onKeyDown?: KeyboardEventHandler
}

const NEW_MOMENT = ['新日期', '新时间（北京时间）'] as const

/** A day and a time of day in Beijing. */
export function MomentFields({
  value: { date, time },
  onChange,
  labels = NEW_MOMENT,
  names,
  disabled,
  onKeyDown,
}: MomentFieldsProps) {
  return (
    <div className="vyr-form-grid">
      <Field label={labels[0]}>
        <Input
          required
          type="date"
          aria-label={names?.[0]}
          disabled={disabled}
          onKeyDown={onKeyDown}
          value={date}
          onChange={(event) => onChange({ date: event.target.value, time })}
        />
      </Field>
      <Field label={labels[1]}>
        <Input
          required
          type="time"
          aria-label={names?.[1]}
          disabled={disabled}
          onKeyDown={onKeyDown}
          value={time}
          onChange={(event) => onChange({ date, time: event.target.value })}
        />
      </Field>
    </div>
  )
}

export function momentOf(instant: string): PublishMoment {
  const { day, clock } = beijingFields(instant)
  return { date: day, time: clock }
}

export function isFuture({ date, time }: PublishMoment): boolean {
  return Date.parse(fromBeijingFields(date, time) ?? '') > Date.now()
}
