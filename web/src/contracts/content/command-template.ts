/*
 * Checks writing commands before they are saved and reads the stored ones back. Both ways first
 * bring older member names to the new ones and share `readLists`. Saving throws at the first
 * broken rule, while reading fills gaps with defaults and marks with `needsReview` what the save
 * check would refuse, so that an outdated command can still be opened and mended.
 */
import { isRecord, isText, isWhole } from '#bridge/shapes.ts'
import { contentDirectionKey, type ContentDirection } from '../../domain/content.ts'
import { isDirectionKey, readDistinct, readLine, trimText } from './content-fields.ts'
import { ensure, numberOr, textOr } from '../readers.ts'
import { CONTROL_BUT_LINES } from '../text-rules.ts'

/** What articles shall be written about, and how. */
export interface CommandFields {
  name: string
  brandName: string
  direction: ContentDirection
  questionIds: string[]
  knowledgeIds: string[]
  albumCategoryIds: string[]
  competitorBrands: string[]
  /** The place among the competitors at which articles name the brand. */
  brandPosition: number
}

export interface CommandTemplateSave extends CommandFields {
  promptText: string
  /** The version from which the edit started. */
  expectedUpdatedAt?: string
  optimizationPlanId?: string
}

/** A writing command as the service keeps it. One saved under older rules may lack something. */
export interface CommandTemplate extends Omit<CommandFields, 'direction'> {
  id: string
  /**
   * Empty if the stored direction isn't recognized, which makes the template need review.
   */
  direction: ContentDirection | ''
  promptText: string
  createdAt: string
  updatedAt: string
  /** It can't be used before the user has mended and saved it. */
  needsReview: boolean
  /** How many of its questions are no longer in the library. */
  missingQuestionCount?: number
}

/**
 * Both limits count entries before duplicates are removed.
 */
const MAX_QUESTIONS = 100
const MAX_ENTRIES = 20
const FORMAT_INVALID = '指令数据格式无效'

/**
 * Returns only the members of `CommandFields`; others in the input are dropped without complaint.
 */
export function checkCommandTemplate(value: unknown): CommandFields {
  const command = readMembers(value)
  const { direction, brandPosition = 1 } = command
  ensure(isDirectionKey(direction), '请选择内容方向')
  // The competitors are taken out by name because the next rules need them; the remaining lists
  // are passed on as they are.
  const { questionIds, competitorBrands, ...otherIds } = readLists(command)
  ensure(questionIds.length > 0, '请至少选择一个提问词')
  ensure(direction !== 'direct' || competitorBrands.length === 0, '直查类不能包含竞品品牌')
  ensure(isWhole(brandPosition, 1, 5), '品牌排序须为 1～5')
  return {
    name: readLine(command.name, '指令名称'),
    brandName: readLine(command.brandName, '品牌名称'),
    direction,
    questionIds,
    ...otherIds,
    competitorBrands,
    brandPosition,
  }
}

export function checkCommandTemplateSave(value: unknown): CommandTemplateSave {
  const fields = checkCommandTemplate(value)
  // The members are read again because `checkCommandTemplate` doesn't return these three, and the
  // prompt may stand under its older name.
  const { promptText, expectedUpdatedAt, optimizationPlanId } = readMembers(value)
  const save: CommandTemplateSave = { ...fields, promptText: checkPromptText(promptText) }
  // An absent version stays absent instead of becoming an undefined member. Null isn't absent and
  // is refused.
  if (expectedUpdatedAt !== undefined) {
    ensure(typeof expectedUpdatedAt === 'string', '指令版本格式无效')
    save.expectedUpdatedAt = expectedUpdatedAt
  }
  if (optimizationPlanId !== undefined) {
    save.optimizationPlanId = readLine(optimizationPlanId, '优化计划标识', 128)
  }
  return save
}

/**
 * Length is measured after trimming, so 19 characters with a space at each end fail although the
 * input has 21.
 */
export function checkPromptText(value: unknown): string {
  const prompt = trimText(value, CONTROL_BUT_LINES)
  ensure(isText(prompt, 20, 40_000), '指令正文须为 20～40000 个字符')
  return prompt
}

export function parseCommandTemplates(reply: unknown): CommandTemplate[] {
  ensure(Array.isArray(reply), '指令列表响应格式无效')
  return reply.map(parseCommandTemplate)
}

/**
 * Texts fall back to defaults, but a bad id, a malformed list or an impossible count of missing
 * questions throws, which also fails the whole list in `parseCommandTemplates`.
 */
export function parseCommandTemplate(reply: unknown): CommandTemplate {
  ensure(isRecord(reply), FORMAT_INVALID)
  // The new name wins if both are present; unlike `readMembers`, this doesn't refuse a
  // contradiction.
  const stored = { ...reply, ...underNewNames(reply) }
  const template = {
    id: readLine(stored.id, '指令标识'),
    name: textOr(stored.name, ''),
    brandName: textOr(stored.brandName, ''),
    direction: contentDirectionKey(stored.direction),
    ...readLists(stored),
    brandPosition: numberOr(stored.brandPosition, 1),
    promptText: textOr(stored.promptText, ''),
    createdAt: textOr(stored.createdAt, ''),
    updatedAt: textOr(stored.updatedAt, ''),
  }
  const { missingQuestionCount: missing } = stored
  if (missing === undefined) return { ...template, needsReview: !canBeSaved(template) }
  // The bound is the number of distinct questions, as `readLists` has already removed duplicates.
  ensure(isWhole(missing, 0, template.questionIds.length), '指令提问词状态无效')
  // A missing question calls for review even if the command passes the save check, which can't
  // tell whether an id still exists.
  return {
    ...template,
    needsReview: missing > 0 || !canBeSaved(template),
    missingQuestionCount: missing,
  }
}

/**
 * Runs the real save check and takes its exception as the answer, so review and saving can't drift
 * apart. Members such as `id` are ignored there.
 */
function canBeSaved(template: object): boolean {
  try {
    checkCommandTemplateSave(template)
    return true
  } catch {
    return false
  }
}

type Members = Record<string, unknown>

function readLists(
  command: Members,
): Pick<CommandFields, 'questionIds' | 'competitorBrands' | 'knowledgeIds' | 'albumCategoryIds'> {
  return {
    questionIds: readLineList(command.questionIds, '提问词', MAX_QUESTIONS),
    competitorBrands: readLineList(command.competitorBrands, '竞品品牌'),
    knowledgeIds: readLineList(command.knowledgeIds, '知识库'),
    albumCategoryIds: readLineList(command.albumCategoryIds, '相册分类'),
  }
}

/**
 * Entries are trimmed before they are compared, so "q1" and " q1" count as one. A missing list
 * becomes empty.
 */
function readLineList(value: unknown, label: string, max = MAX_ENTRIES): string[] {
  return readDistinct(value, max, `${label}最多选择 ${max} 项`, (entry) => readLine(entry, label))
}

/** Members that have an older name as well, which some services and stored commands still use. */
const OLDER_NAMES = {
  brandName: 'brand_name',
  direction: 'content_direction',
  questionIds: 'keyword_ids',
  knowledgeIds: 'knowledge_ids',
  albumCategoryIds: 'album_category_ids',
  competitorBrands: 'competitor_brands',
  brandPosition: 'brand_position',
  promptText: 'prompt_text',
}

/**
 * Null under the new name also falls back to the older one. The result holds every new name,
 * undefined where neither is present, so it must be spread after the original members to take
 * effect.
 */
function underNewNames(value: Members): Members {
  return Object.fromEntries(
    Object.entries(OLDER_NAMES).map(([name, older]) => [name, value[name] ?? value[older]]),
  )
}

function readMembers(value: unknown): Members {
  ensure(isRecord(value), FORMAT_INVALID)
  for (const [name, older] of Object.entries(OLDER_NAMES)) {
    // Comparing as JSON lets lists match by content, but their order counts: ["q1","q2"] and
    // ["q2","q1"] contradict each other.
    ensure(
      value[name] === undefined ||
        value[older] === undefined ||
        JSON.stringify(value[name]) === JSON.stringify(value[older]),
      `${name} 的兼容字段不一致`,
    )
  }
  // The older names remain in the result, so callers must pick members rather than pass it on
  // whole.
  return { ...value, ...underNewNames(value) }
}
