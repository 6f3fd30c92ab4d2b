/*
 * Reads brand knowledge from untyped values and throws a message for the user at the first rule
 * that is broken. Full items, choices, summaries and extractions each have an entry point, and
 * these share the small readers at the end, so a title or a source obeys the same rules in a list
 * as in a full item. The readers build on each other: `readImages` uses `readTexts`, which uses
 * `readFilled`, which uses `readText`. Results are put together member by member, so unknown
 * members do not get through.
 */
import { isText, isWhole, oneOf } from '#bridge/shapes.ts'
import {
  KNOWLEDGE_CATEGORIES,
  KNOWLEDGE_CONTENT_MAX,
  type KnowledgeCategory,
} from '../../domain/brand-data.ts'
import { readDistinct } from '../content/content-fields.ts'
import { ensure, requireObject } from '../readers.ts'

/** Facts about a brand that its articles are written from. */
export interface KnowledgeItem {
  title: string
  content: string
  source: string
  category: KnowledgeCategory
  /** Addresses, or whole images as data addresses. */
  imageUrls: string[]
  albumCategoryIds: string[]
  relatedKeywords: string[]
}

export interface KnowledgeRecord extends KnowledgeItem {
  id: string
  createdAt: string
  updatedAt: string
}

/** An item as pickers list it. */
export type KnowledgeChoice = Pick<
  KnowledgeRecord,
  'id' | 'title' | 'category' | 'albumCategoryIds' | 'updatedAt'
>

export interface KnowledgeSummary extends KnowledgeChoice {
  source: string
  contentPreview: string
  imageCount: number
  createdAt: string
}

/** What the service took from a page or a file. It fills in the form of a new item. */
export interface KnowledgeExtraction {
  title: string
  content: string
  source: string
  imageUrls: string[]
  warnings: string[]
}

const MAX_IMAGES = 20
/** Characters of one image address, and of all images together. */
const MAX_IMAGE_TEXT = 3_000_000
const SOURCE_MAX = 2048

/**
 * Defaults stand in for missing members only; a null content or category is refused. Lengths are
 * measured before trimming, so spaces at the ends count towards the limits.
 */
export function checkKnowledgeItem(value: unknown): KnowledgeItem {
  const item = requireObject(value, KNOWLEDGE_INVALID)
  const { content = '' } = item
  const head = readHead(item)
  const source = readSource(item)
  // Both texts are trimmed by now, so only a line break inside them is refused: "产品\n" passes as
  // "产品", while "产品\n介绍" does not.
  ensure(!/[\r\n]/u.test(head.title + source), '标题和来源必须是单行文本')
  return {
    ...head,
    content: readText(content, '知识内容', KNOWLEDGE_CONTENT_MAX).trim(),
    source,
    imageUrls: readImages(item.imageUrls, '知识图片'),
    relatedKeywords: readTexts(item.relatedKeywords, '关联关键词'),
  }
}

export function parseKnowledgeItem(reply: unknown): KnowledgeRecord {
  const item = requireObject(reply, KNOWLEDGE_INVALID)
  // The keywords must be decoded before the check, which accepts only a list. Placed after the
  // spread, the decoded value replaces the raw one.
  const relatedKeywords = readKeywords(item.relatedKeywords)
  return { ...checkKnowledgeItem({ ...item, relatedKeywords }), ...readStamps(item) }
}

export function parseKnowledgeList(reply: unknown): KnowledgeRecord[] {
  ensure(Array.isArray(reply), '知识列表响应格式无效')
  return reply.map(parseKnowledgeItem)
}

/** Some replies hold the list as the text in which it is stored. */
function readKeywords(value: unknown): unknown {
  if (typeof value !== 'string') return value
  try {
    // The decoded value may be anything that JSON allows. Whether it is a list of texts is decided
    // later, by `readTexts`.
    return JSON.parse(value)
  } catch {
    throw new Error('关联关键词响应格式无效')
  }
}

export function parseKnowledgeOptions(reply: unknown): KnowledgeChoice[] {
  ensure(Array.isArray(reply), '知识选项响应格式无效')
  return reply.map((entry) => {
    const item = requireObject(entry, KNOWLEDGE_INVALID)
    // `readStamps` also checks `createdAt`, so a malformed one refuses the choice although it is
    // not returned.
    const { id, updatedAt } = readStamps(item)
    return { id, ...readHead(item), updatedAt }
  })
}

export function parseKnowledgeSummaries(reply: unknown): KnowledgeSummary[] {
  ensure(Array.isArray(reply), '知识摘要列表响应格式无效')
  return reply.map((entry) => {
    const item = requireObject(entry, KNOWLEDGE_INVALID)
    // A missing preview reads as empty, but a missing count is refused, since zero would claim
    // that there are no images.
    const { contentPreview = '', imageCount } = item
    ensure(isWhole(imageCount, 0, MAX_IMAGES), '知识图片数量无效')
    return {
      ...readHead(item),
      ...readStamps(item),
      source: readSource(item),
      contentPreview: readText(contentPreview, '知识预览', 500),
      imageCount,
    }
  })
}

/**
 * Unlike an item, an extraction is not trimmed and its title may hold line breaks. The rules for
 * items apply once the text goes through `checkKnowledgeItem`.
 */
export function parseKnowledgeExtract(reply: unknown): KnowledgeExtraction {
  const extract = requireObject(reply, KNOWLEDGE_INVALID)
  const { source = '' } = extract
  return {
    title: readFilled(extract.title, '提取标题', 200),
    content: readText(extract.content, '提取内容', KNOWLEDGE_CONTENT_MAX),
    source: readText(source, '提取来源', SOURCE_MAX),
    imageUrls: readImages(extract.imageUrls, '提取图片'),
    warnings: readTexts(extract.warnings, '提取提示', 20, 500),
  }
}

const KNOWLEDGE_INVALID = '知识数据格式无效'
const isCategory = oneOf(KNOWLEDGE_CATEGORIES.map(({ key }) => key))

/**
 * Reads what full items, choices and summaries have in common. An item without a category counts
 * as "company".
 */
function readHead(
  item: Record<string, unknown>,
): Pick<KnowledgeItem, 'title' | 'category' | 'albumCategoryIds'> {
  const { category = 'company' } = item
  ensure(isCategory(category), '知识分类无效')
  return {
    title: readFilled(item.title, '知识标题', 200).trim(),
    category,
    albumCategoryIds: readTexts(item.albumCategoryIds, '相册分类'),
  }
}

function readSource({ source = '' }: Record<string, unknown>): string {
  return readText(source, '知识来源', SOURCE_MAX).trim()
}

/**
 * The times are only limited in length, not parsed as dates. The ID has no default, so a record
 * without one is refused.
 */
function readStamps(
  item: Record<string, unknown>,
): Pick<KnowledgeRecord, 'id' | 'createdAt' | 'updatedAt'> {
  const { createdAt = '', updatedAt = '' } = item
  return {
    id: readFilled(item.id, '知识标识', 200),
    createdAt: readText(createdAt, '创建时间', 100),
    updatedAt: readText(updatedAt, '更新时间', 100),
  }
}

/**
 * The same limit holds for one image and for the sum, so two images of 1.6 million characters pass
 * one by one and fail together.
 */
function readImages(value: unknown, label: string): string[] {
  const images = readTexts(value, label, MAX_IMAGES, MAX_IMAGE_TEXT)
  ensure(images.join('').length <= MAX_IMAGE_TEXT, `${label}总大小超过限制`)
  return images
}

function readTexts(value: unknown, label: string, maxEntries = 100, max = 200): string[] {
  return readDistinct(value, maxEntries, `${label}格式无效`, (entry) =>
    readFilled(entry, label, max),
  )
}

/**
 * The text is returned untrimmed although blanks alone are refused. Each caller decides about
 * trimming: `readHead` does it, `parseKnowledgeExtract` does not.
 */
function readFilled(value: unknown, label: string, max: number): string {
  const filled = readText(value, label, max)
  ensure(filled.trim() !== '', `${label}格式无效`)
  return filled
}

/**
 * Line breaks pass here, as content needs them; callers that want a single line must check for it
 * themselves.
 */
function readText(value: unknown, label: string, max: number): string {
  ensure(isText(value, 0, max) && !value.includes('\0'), `${label}格式无效`)
  return value
}
