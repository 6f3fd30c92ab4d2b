/*
 * Turns loose values into a request for questions, trimmed and without empty parts. Stored
 * requests are read back through the same builder, so a change to its rules also decides which
 * older requests can still be read. Optional parts that were not given are left out rather than
 * set to undefined, which lets a built request pass through the builder again unchanged.
 */
import { hasOnlyKeys, isRecord, isText } from '#bridge/shapes.ts'
import type { ContentDirection } from '../../domain/content.ts'
import { isDirectionKey, readDistinct, readLine, trimText } from '../content/content-fields.ts'
import { ensure } from '../readers.ts'
import { CONTROL_BUT_LINES } from '../text-rules.ts'

/** Asks for questions that people would put to an answer engine about a keyword. */
export interface QuestionGenerationRequest {
  keyword: string
  brandName?: string
  direction: ContentDirection
  profile?: CompanyProfile
  knowledgeIds?: string[]
  /** What the chosen knowledge says, in the order of `knowledgeIds`. */
  knowledge?: KnowledgeExcerpt[]
}

/**
 * The members follow from `PROFILE` below: a reader added there also becomes an allowed member
 * here.
 */
type CompanyProfile = Partial<Record<keyof typeof PROFILE, string>>

interface KnowledgeExcerpt {
  id: string
  title: string
  content: string
}

const MAX_KNOWLEDGE = 20
const FORMAT_INVALID = '生成数据格式无效'

export function buildQuestionGenerationRequest(values: unknown): QuestionGenerationRequest {
  ensure(isRecord(values), FORMAT_INVALID)
  const { direction, brandName, profile } = values
  ensure(isDirectionKey(direction), '请选择有效的生成方向')
  // Spreading false adds nothing, so an optional member appears only when its condition holds.
  const request: QuestionGenerationRequest = {
    keyword: readLine(values.keyword, '关键词'),
    ...(isGiven(brandName) && { brandName: readLine(brandName, '品牌名') }),
    direction,
    ...(profile !== undefined && { profile: readProfile(profile) }),
  }
  const ids = readDistinct(
    values.knowledgeIds,
    MAX_KNOWLEDGE,
    `最多选择 ${MAX_KNOWLEDGE} 条知识`,
    (id) => readLine(id, '知识标识'),
  )
  const knowledge = readKnowledge(values.knowledge)
  // Either list may come alone. Given together they must match one to one, as an excerpt is tied
  // to its ID by position. An empty list counts as given here, so no IDs with one excerpt is
  // refused.
  if (values.knowledgeIds !== undefined && values.knowledge !== undefined) {
    ensure(ids.length === knowledge.length, '知识选择与摘录数量不一致')
    ensure(
      knowledge.every(({ id }, index) => id === ids[index]),
      '知识选择与摘录标识不一致',
    )
  }
  if (ids.length > 0) request.knowledgeIds = ids
  if (knowledge.length > 0) request.knowledge = knowledge
  return request
}

/**
 * An empty text counts as not given, but a single space does not: it goes on to `readLine`, which
 * refuses it.
 */
const isGiven = (value: unknown): boolean => value !== undefined && value !== ''

const PROFILE = {
  companyName: (value: unknown) => readLine(value, '公司名称'),
  industry: (value: unknown) => readLine(value, '所属行业'),
  description: (value: unknown) => readBlock(value, '企业简介', 4000),
  targetCustomers: (value: unknown) => readBlock(value, '目标客户', 2000),
  competitors: (value: unknown) => readBlock(value, '竞争对手', 2000),
}

function readProfile(value: unknown): CompanyProfile {
  ensure(isRecord(value), FORMAT_INVALID)
  const given = Object.entries(PROFILE).filter(([key]) => value[key] !== undefined)
  // At least one known member is needed and no unknown one may be present. Members set to
  // undefined do not count as given, so a profile that holds nothing else is refused.
  ensure(given.length > 0 && hasOnlyKeys(value, Object.keys(PROFILE)), '企业画像字段无效')
  return Object.fromEntries(given.map(([key, read]) => [key, read(value[key])]))
}

function readKnowledge(value: unknown): KnowledgeExcerpt[] {
  if (value === undefined) return []
  ensure(Array.isArray(value) && value.length <= MAX_KNOWLEDGE, '知识摘录无效')
  // Excerpts keep their repeats, whereas repeated IDs are dropped; the comparison in the builder
  // depends on this difference.
  return value.map(readExcerpt)
}

function readExcerpt(value: unknown): KnowledgeExcerpt {
  ensure(isRecord(value), FORMAT_INVALID)
  const keys = ['id', 'title', 'content']
  ensure(
    hasOnlyKeys(value, keys) && keys.every((key) => value[key] !== undefined),
    '知识摘录字段无效',
  )
  return {
    id: readLine(value.id, '知识标识'),
    title: readLine(value.title, '知识标题'),
    content: readBlock(value.content, '知识正文', 2000),
  }
}

/**
 * The minimum of 1 applies to what `trimText` returns, so a block has to hold some text. Line
 * breaks within it are allowed.
 */
function readBlock(value: unknown, label: string, max: number): string {
  const block = trimText(value, CONTROL_BUT_LINES)
  ensure(isText(block, 1, max), `${label}无效`)
  return block
}
