import type { Attempt } from '../../../api/attempt.ts'
import type { QuestionRecord } from '../../../contracts/brand/keywords.ts'
import {
  checkCommandTemplate,
  checkCommandTemplateSave,
  type CommandFields,
  type CommandTemplate,
  type CommandTemplateSave,
} from '../../../contracts/content/command-template.ts'
import { asObject, ensure, isMissing, textOr } from '../../../contracts/readers.ts'
import { CONTENT_DIRECTIONS, type ContentDirection } from '../../../domain/content.ts'
import { readConfirmedCost } from '../../../domain/prices.ts'
import { hasFieldsOf } from '../stored-form.ts'

export interface CommandForm {
  name: string
  brandName: string
  direction: ContentDirection | ''
  questionIds: string[]
  knowledgeIds: string[]
  albumCategoryIds: string[]
  /** One on each line. */
  competitors: string
  brandPosition: number
  promptText: string
}

/** The body is frozen, with the price that the user saw: sent again, it is the same request. */
export interface PromptAttempt extends Attempt {
  kind: 'generate'
  body: CommandFields & { expectedCost: number }
}

export interface SaveAttempt extends Attempt {
  kind: 'save'
  /** Empty for a new command. */
  id: string
  body: CommandTemplateSave
}

export type CommandOperation = PromptAttempt | SaveAttempt

/** All that the page keeps through a reload. */
export interface CommandDraft {
  form: CommandForm
  /** The editor is shown, not the list. */
  open: boolean
  editId: string
  /** The `updatedAt` from which the edit started. */
  version: string
  operation: CommandOperation | null
  /** The plan that is linked to the command when it is saved. */
  optimizationPlanId?: string
}

export const EMPTY_DRAFT: CommandDraft = {
  form: {
    name: '',
    brandName: '',
    direction: '',
    questionIds: [],
    knowledgeIds: [],
    albumCategoryIds: [],
    competitors: '',
    brandPosition: 1,
    promptText: '',
  },
  open: false,
  editId: '',
  version: '',
  operation: null,
}

export function draftFromTemplate(template: CommandTemplate): CommandDraft {
  const form = { ...template, competitors: template.competitorBrands.join('\n') }
  return { form, open: true, editId: template.id, version: template.updatedAt, operation: null }
}

export function readCommandDraft(stored: unknown): CommandDraft {
  const { form, open, editId, version, operation, optimizationPlanId } = asObject(stored)
  const fits =
    typeof open === 'boolean' &&
    typeof editId === 'string' &&
    typeof version === 'string' &&
    hasFieldsOf(EMPTY_DRAFT.form, form)
  if (!fits) return EMPTY_DRAFT
  return {
    form,
    open,
    editId,
    version,
    operation: isMissing(operation) ? null : readOperation(operation),
    optimizationPlanId: textOr(optimizationPlanId, undefined),
  }
}

/** The form as the service takes it. Throws what the user has to mend. */
export function checkedFields({ competitors, ...form }: CommandForm): CommandFields {
  const lines = form.direction === 'direct' ? [] : competitors.split('\n')
  const names = new Set(lines.map((line) => line.trim()).filter((name) => name !== ''))
  return checkCommandTemplate({ ...form, competitorBrands: [...names] })
}

export function checkedSave({
  form,
  editId,
  version,
  optimizationPlanId,
}: CommandDraft): CommandTemplateSave {
  return checkCommandTemplateSave({
    ...checkedFields(form),
    promptText: form.promptText,
    expectedUpdatedAt: editId ? version : undefined,
    optimizationPlanId,
  })
}

/** Chosen questions that have been deleted from the library since. */
export function staleQuestionIds(
  { questionIds }: CommandForm,
  library: readonly QuestionRecord[],
): string[] {
  return questionIds.filter((id) => !library.some((question) => question.id === id))
}

export function directionLabel(direction: string): string {
  return CONTENT_DIRECTIONS.find(({ key }) => key === direction)?.label ?? '未选择方向'
}

function readOperation(stored: unknown): CommandOperation {
  const { kind, key, id, body } = asObject(stored)
  ensure(typeof key === 'string', '指令数据格式无效')
  if (kind === 'save')
    return { kind, key, id: textOr(id, ''), body: checkCommandTemplateSave(body) }
  const expectedCost = readConfirmedCost(body)
  ensure(kind === 'generate' && expectedCost !== undefined, '指令数据格式无效')
  return { kind, key, body: { ...checkCommandTemplate(body), expectedCost } }
}
