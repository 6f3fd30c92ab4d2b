import { isFrequency, type WebsiteTaskForm } from '../../../contracts/website/article-task.ts'
import { CheckBox } from '../../../ui/controls/CheckBox.tsx'
import { Field, Input, Select } from '../../../ui/controls/Field.tsx'
import { Filter } from '../../../ui/controls/Filter.tsx'
import { WEEKDAY_NAMES } from './task-schedule.ts'

interface ScheduleFieldsProps {
  form: WebsiteTaskForm
  onChange: (change: Partial<WebsiteTaskForm>) => void
}

export function ScheduleFields({ form, onChange }: ScheduleFieldsProps) {
  const { frequency, weekdays } = form
  const numberField = (name: 'articleCount' | 'monthDay', label: string, max: number) => (
    <Field label={label}>
      <Input
        required
        type="number"
        min={1}
        max={max}
        value={form[name] || ''}
        onChange={({ target }) => onChange({ [name]: Number(target.value) })}
      />
    </Field>
  )
  const toggleWeekday = (day: number) =>
    onChange({
      weekdays: weekdays.includes(day)
        ? weekdays.filter((other) => other !== day)
        : [...weekdays, day].toSorted((a, b) => a - b),
    })

  return (
    <>
      <div className="grid auto-cols-fr grid-flow-col gap-3">
        <Field label="执行周期">
          <Select
            value={frequency}
            onChange={({ target }) =>
              isFrequency(target.value) && onChange({ frequency: target.value })
            }
          >
            <option value="daily">每天</option>
            <option value="weekly">每周</option>
            <option value="monthly">每月</option>
          </Select>
        </Field>
        <Field label="执行时间">
          <Input
            required
            type="time"
            value={form.runTime}
            onChange={({ target }) => onChange({ runTime: target.value })}
          />
        </Field>
        {numberField('articleCount', '每次发布篇数', 20)}
        {frequency === 'monthly' && numberField('monthDay', '每月执行日', 28)}
      </div>
      {frequency === 'weekly' && (
        <div role="group" aria-label="执行星期" className="vyr-actions">
          <span className="soft dense mr-1">执行星期</span>
          {WEEKDAY_NAMES.map((name, index) => (
            <Filter
              key={name}
              aria-label={`星期${name}`}
              pressed={weekdays.includes(index + 1)}
              onClick={() => toggleWeekday(index + 1)}
            >
              {name}
            </Filter>
          ))}
        </div>
      )}
      {frequency === 'monthly' && (
        <CheckBox
          checked={form.enabled}
          onChange={({ target }) => onChange({ enabled: target.checked })}
        >
          创建后启用
        </CheckBox>
      )}
    </>
  )
}
