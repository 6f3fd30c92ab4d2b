import { CONTENT_DIRECTIONS, type ContentDirection } from '../../../../domain/content.ts'
import { Field, Input } from '../../../../ui/controls/Field.tsx'
import { directionLabel } from '../command-draft.ts'
import type { CommandOptions, CommandWorkspace } from '../use-command-workspace.ts'
import { CompetitorFields } from './CompetitorFields.tsx'
import { DropdownField } from './DropdownField.tsx'
import { MaterialFields } from './MaterialFields.tsx'
import { QuestionChoice } from './QuestionChoice.tsx'

const NO_OPTIONS: CommandOptions = { questions: [], knowledge: [], albums: [] }

/** What a command is about, in seven numbered groups. */
export function CommandFormFields({ workspace }: { workspace: CommandWorkspace }) {
  const { change } = workspace
  const { form } = workspace.draft
  const { direction, questionIds } = form
  const options = workspace.options.data ?? NO_OPTIONS
  const count = questionIds.length

  const chooseDirection = (next: ContentDirection) => {
    if (next === direction) return
    change({
      direction: next,
      questionIds: [],
      ...(next === 'direct' && { competitors: '', brandPosition: 1 }),
    })
  }

  return (
    <div className="vyr-form-grid max-w-none">
      <Field label="1. 指令名称">
        <Input
          placeholder="输入指令名称"
          maxLength={200}
          value={form.name}
          onChange={(event) => change({ name: event.target.value })}
        />
      </Field>
      <Field label="2. 品牌名称" hint="生成文章时会强制把该品牌自然带入正文，不能用占位符替代。">
        <Input
          placeholder="输入文章中必须带入的品牌名称"
          maxLength={200}
          value={form.brandName}
          onChange={(event) => change({ brandName: event.target.value })}
        />
      </Field>
      <DropdownField
        label="3. 内容方向"
        placeholder="请选择内容方向"
        chosen={direction && directionLabel(direction)}
      >
        {CONTENT_DIRECTIONS.map(({ key, label, description }) => (
          <button
            key={key}
            type="button"
            className="vyr-split-item"
            aria-pressed={key === direction}
            onClick={(event) => {
              event.currentTarget.closest<HTMLElement>('[popover]')?.hidePopover()
              chooseDirection(key)
            }}
          >
            {label}
            <small>{description}</small>
          </button>
        ))}
      </DropdownField>
      <DropdownField
        label={`4. 选择提问词${count > 0 ? ` (已选 ${count} 个)` : ''}`}
        placeholder={`请选择${direction && directionLabel(direction)}提问词`}
        chosen={count > 0 ? `已选择 ${count} 个提问词` : ''}
      >
        <QuestionChoice
          key={direction}
          direction={direction}
          questions={workspace.options.data?.questions}
          selected={questionIds}
          onChange={(ids) => change({ questionIds: ids })}
        />
      </DropdownField>
      {direction !== '' && direction !== 'direct' && <CompetitorFields workspace={workspace} />}
      <MaterialFields
        form={form}
        options={options}
        isLoaded={workspace.options.data !== undefined}
        onChange={change}
      />
    </div>
  )
}
