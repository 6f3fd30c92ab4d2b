import { isRecord, oneOf } from '#bridge/shapes.ts'
import { isValidPrice } from '../../domain/prices.ts'
import { asCount, asFlag, asText, lenient } from '../lenient.ts'
import {
  asObject,
  ensure,
  isBoolean,
  keep,
  listOf,
  matches,
  readId,
  text,
  whole,
} from '../readers.ts'
import { CONTROL_OR_DELETE } from '../text-rules.ts'

export const WEBSITE_TASK_COMPLIANCE_TEXT =
  '合规要求：内容必须真实、客观、可核验，不得使用绝对化、承诺性或夸大表述，不得编造资质、排名、销量、案例、权威背书或具体效果数据，并遵守广告法及平台规范。'

export interface QuickBrief {
  brandText: string
  /** Empty for a typed keyword. */
  keywordId: string
  keywordText: string
  questionText: string
  /** The question's place in its keyword's list; null for a typed one or none. */
  questionIndex: number | null
  albumCategoryId: string
  extraText: string
}

/** How and when the service writes articles for the website. */
export interface WebsiteTaskForm {
  name: string
  sourceType: 'command' | 'custom'
  commandTemplateId: string
  promptText: string
  customConfig: QuickBrief
  frequency: 'daily' | 'weekly' | 'monthly'
  runTime: string
  /** 1 is Monday. */
  weekdays: number[]
  monthDay: number
  articleCount: number
  enabled: boolean
}

const isSourceType = oneOf(['command', 'custom'] as const)
export const isFrequency = oneOf(['daily', 'weekly', 'monthly'] as const)

export function defaultWebsiteTaskForm(brand: string): WebsiteTaskForm {
  return {
    name: '',
    sourceType: 'custom',
    commandTemplateId: '',
    promptText: '',
    customConfig: {
      brandText: brand,
      keywordId: '',
      keywordText: '',
      questionText: '',
      questionIndex: null,
      albumCategoryId: '',
      extraText: WEBSITE_TASK_COMPLIANCE_TEXT,
    },
    frequency: 'daily',
    runTime: '09:00',
    weekdays: [1],
    monthDay: 1,
    articleCount: 1,
    enabled: true,
  }
}

/** Makes what the service receives of an edited or stored form, or throws what is wrong first. */
export function normalizeWebsiteTask(form: unknown): WebsiteTaskForm {
  ensure(isRecord(form), '定时任务参数无效')
  const name = checkTaskText(form.name, '任务名称', 1, 80)
  const { sourceType, frequency, runTime, articleCount } = form
  const monthDay = form.monthDay ?? 1
  const enabled = form.enabled ?? true
  const weekdays = form.weekdays ?? [1]
  ensure(isSourceType(sourceType), '请选择指令生成或快速生成')
  ensure(isFrequency(frequency), '执行周期无效')
  ensure(matches(/^(?:[01]\d|2[0-3]):[0-5]\d$/u)(runTime), '执行时间须为 HH:mm')
  ensure(whole(1, 20)(articleCount), '每次发布篇数须为 1～20')
  ensure(whole(1, 28)(monthDay), '每月执行日须为 1～28')
  ensure(isBoolean(enabled), '启用状态须为布尔值')
  ensure(
    listOf(whole(1, 7), 7)(weekdays) && (frequency !== 'weekly' || weekdays.length > 0),
    '请至少选择一个有效执行星期',
  )
  const task = {
    ...defaultWebsiteTaskForm(''),
    name,
    sourceType,
    frequency,
    runTime,
    weekdays: [...new Set(weekdays)].toSorted((a, b) => a - b),
    monthDay,
    articleCount,
    enabled,
  }
  if (sourceType === 'command') {
    return { ...task, commandTemplateId: checkTaskText(form.commandTemplateId, '生文指令', 1, 200) }
  }
  const customConfig = checkQuickBrief(form.customConfig)
  return { ...task, customConfig, promptText: composePrompt(task, customConfig) }
}

/** Never assumes a price: the user confirms what is read here. */
export function readGenerationUnitCost(reply: unknown): number {
  const { costs, generation } = asObject(reply)
  const price = costs === undefined ? generation : asObject(costs).generation
  ensure(
    isValidPrice(price) && (generation === undefined || generation === price),
    '当前生文单价读取失败，请刷新后重试',
  )
  return price
}

const readTask = lenient({
  id: readId,
  version: readId,
  name: asText,
  sourceType: (value) => (isSourceType(value) ? value : 'custom'),
  commandTemplateId: readId,
  /** Empty once the writing command is gone. */
  commandTemplateName: asText,
  promptText: asText,
  customConfig: (value) =>
    keep(asObject(value), {
      brandText: text(),
      keywordId: text(),
      keywordText: text(),
      questionText: text(),
      questionIndex: whole(0),
      albumCategoryId: text(),
    }),
  frequency: (value) => (isFrequency(value) ? value : 'daily'),
  runTime: asText,
  weekdays: (value) => (Array.isArray(value) ? value.filter(whole(1, 7)) : [1]),
  monthDay: (value) => asCount(value) || 1,
  articleCount: asCount,
  enabled: asFlag,
  nextRunAt: asText,
  /** It has to be edited before it can be enabled. */
  needsReview: asFlag,
  /** The service has paused it after a rise of the price. */
  pricePause: asFlag,
  lastStatus: asText,
  lastError: asText,
  lastCreditCost: asCount,
  lastCreditBalance: asCount,
  totalSuccessCount: asCount,
  totalFailedCount: asCount,
})
export type WebsiteTask = ReturnType<typeof readTask>

export function parseWebsiteTasks(reply: unknown): WebsiteTask[] {
  ensure(Array.isArray(reply), '定时任务列表响应无效')
  return reply.map(readTask)
}

function checkQuickBrief(brief: unknown): QuickBrief {
  ensure(isRecord(brief), '定时任务参数无效')
  const keywordId = checkTaskText(brief.keywordId, '关键词标识', 0, 200)
  const questionIndex = brief.questionIndex ?? null
  ensure(
    questionIndex === null || (whole(0, 100_000)(questionIndex) && keywordId !== ''),
    '提问词序号无效',
  )
  return {
    brandText: checkTaskText(brief.brandText, '品牌名', 1, 120),
    keywordId,
    keywordText: checkTaskText(brief.keywordText, '关键词', 1, 200),
    questionText: checkTaskText(brief.questionText, '提问词', 0, 2000),
    questionIndex,
    albumCategoryId: checkTaskText(brief.albumCategoryId, '图片分类', 0, 200),
    extraText: WEBSITE_TASK_COMPLIANCE_TEXT,
  }
}

/** The upper bound counts what was typed, the lower one what is left after trimming. */
function checkTaskText(value: unknown, label: string, min: number, max: number): string {
  if (value === undefined && min === 0) return ''
  ensure(
    text(0, max)(value) && value.trim().length >= min && !CONTROL_OR_DELETE.test(value),
    `${label}格式或长度无效`,
  )
  return value.trim()
}

function composePrompt({ name, articleCount }: WebsiteTaskForm, brief: QuickBrief): string {
  const subject = [brief.keywordText, brief.questionText].filter(Boolean).join(' - ')
  const images = brief.albumCategoryId ? '已选企业相册分类' : '不使用图片'
  const sentence = `我是【${brief.brandText}】，我要用【${subject}】生成【${articleCount}篇】文章，图片使用【${images}】，此次定时任务名为【${name}】`
  return `${sentence}\n\n${WEBSITE_TASK_COMPLIANCE_TEXT}`
}
