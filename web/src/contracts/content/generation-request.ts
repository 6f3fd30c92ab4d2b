import { isRecord, isWhole } from '#bridge/shapes.ts'
import { ARTICLE_INVALID, readFieldList, readPlatformStyle, type PlatformStyle } from './article.ts'
import { readField } from './content-fields.ts'
import { ensure } from '../readers.ts'
import { CONTROL_BUT_LINES } from '../text-rules.ts'

interface GenerationBasics {
  articleCount: number
  planName: string
  platformStyle: PlatformStyle
}

/** Articles from saved writing commands. */
export interface CommandGeneration extends GenerationBasics {
  mode: 'command'
  templateIds: string[]
  targetEngine: string
}

/** Articles about one keyword or question. */
export interface QuickGeneration extends GenerationBasics {
  mode: 'quick'
  keywordId: string
  keyword: string
  brandName: string
  questionId: string
  question: string
  /** The question's place among those of `keywordId`. */
  questionIndex?: number
  albumCategoryId: string
  promptText: string
}

/** Articles that imitate another one, with or without the brand in them. */
export interface BiomimicGeneration extends GenerationBasics {
  mode: 'biomimic'
  sourceUrl: string
  sourceContent: string
  brandName: string
  brandKnowledgeId: string
  brandPosition: number
  albumCategoryIds: string[]
}

export type GenerationRequest = CommandGeneration | QuickGeneration | BiomimicGeneration
export type GenerationMode = GenerationRequest['mode']

/** `mode` comes before the one that the values name. */
export function buildGenerationRequest(values: unknown, mode?: GenerationMode): GenerationRequest {
  ensure(isRecord(values), ARTICLE_INVALID)
  const { articleCount } = values
  ensure(isWhole(articleCount, 1, 20), '生成篇数须为 1～20 的整数')
  const basics = {
    articleCount,
    planName: readField(values.planName, '任务名称', 1, 200),
    platformStyle: readPlatformStyle(values.platformStyle),
  }
  switch (mode ?? values.mode) {
    case 'command':
      return { ...basics, mode: 'command', ...readCommand(values) }
    case 'quick':
      return { ...basics, mode: 'quick', ...readQuick(values) }
    case 'biomimic':
      return { ...basics, mode: 'biomimic', ...readBiomimic(values) }
    default:
      throw new Error('生文类型无效')
  }
}

type Values = Record<string, unknown>
type Own<G extends GenerationRequest> = Omit<G, keyof GenerationBasics | 'mode'>

function readCommand(values: Values): Own<CommandGeneration> {
  const templateIds = readFieldList(values.templateIds, '指令')
  ensure(templateIds.length > 0, '请至少选择一个生文指令')
  return { templateIds, targetEngine: readField(values.targetEngine, '目标引擎', 0, 100) }
}

function readQuick(values: Values): Own<QuickGeneration> {
  const keywordId = readField(values.keywordId, '关键词标识', 0, 200)
  const keyword = readField(values.keyword, '关键词', 0, 200)
  ensure(keywordId !== '' || keyword !== '', '请选择或输入关键词')
  const { questionIndex } = values
  const hasIndex = isWhole(questionIndex, 0)
  ensure(questionIndex === undefined || (hasIndex && keywordId !== ''), '提问词序号无效')
  return {
    keywordId,
    keyword,
    brandName: readField(values.brandName, '品牌名称', 1, 200),
    questionId: readField(values.questionId, '提问词标识', 0, 200),
    question: readField(values.question, '提问词', 0, 2000),
    ...(hasIndex && { questionIndex }),
    albumCategoryId: readField(values.albumCategoryId, '相册分类', 0, 200),
    promptText: readField(values.promptText, '补充要求', 0, 40_000, CONTROL_BUT_LINES),
  }
}

function readBiomimic(values: Values): Own<BiomimicGeneration> {
  const { brandPosition = 1 } = values
  const source = {
    sourceUrl: readSourceUrl(values.sourceUrl),
    sourceContent: readField(values.sourceContent, '参考正文', 80, 100_000, CONTROL_BUT_LINES),
  }
  const brandName = readField(values.brandName, '品牌名称', 0, 200)
  const brandKnowledgeId = readField(values.brandKnowledgeId, '品牌知识库', 0, 200)
  ensure(isWhole(brandPosition, 1, 10), '品牌排序须为 1～10')
  ensure(
    (brandName === '') === (brandKnowledgeId === ''),
    '带入品牌时必须同时填写品牌名称并选择知识库',
  )
  const albumCategoryIds = readFieldList(values.albumCategoryIds, '相册分类')
  ensure(brandName !== '' || albumCategoryIds.length === 0, '请先选择用于品牌介绍的知识库')
  return { ...source, brandName, brandKnowledgeId, brandPosition, albumCategoryIds }
}

function readSourceUrl(value: unknown): string {
  const address = readField(value, '文章链接', 0, 2048)
  if (address === '') return ''
  ensure(URL.canParse(address), '文章链接格式无效')
  const { protocol, username, password } = new URL(address)
  ensure(
    ['http:', 'https:'].includes(protocol) && username === '' && password === '',
    '文章链接须为不含密码的 HTTP(S) 地址',
  )
  return address
}
