import { isPlatformKey, type PlatformKey } from '#bridge/platforms.ts'
import { isRecord } from '#bridge/shapes.ts'
import { readDistinct, readField } from './content-fields.ts'
import { asText, lenient } from '../lenient.ts'
import { readFact } from '../media/material-info.ts'
import { ensure } from '../readers.ts'
import { CONTROL_BUT_LINES } from '../text-rules.ts'

const readTexts = lenient({
  title: asText,
  content: asText,
  status: asText,
  /** The task with which the article was made. */
  planName: asText,
  createdAt: asText,
  updatedAt: asText,
  keywordId: asText,
  keyword: asText,
  questionId: asText,
  /** The article that this one imitates. */
  sourceUrl: asText,
  via: asText,
  generationId: asText,
})

/** An article, generated or written by hand. Texts that the service leaves out are empty. */
export interface ArticleRecord extends ReturnType<typeof readTexts> {
  id: string
  /** How it came about; a search offers the usual ways. */
  source: string
  /** The desktop clients may publish it. */
  clientConfirmed: boolean
  websitePublished: boolean
  questionIds: string[]
  templateIds: string[]
  imageUrls: string[]
  imageRefs: ArticleImage[]
  platformStyle: PlatformStyle
}

/** An image of the enterprise album in an article. */
interface ArticleImage {
  assetId: string
  url: string
}

/** The platform whose house style an article was written for; empty when for none. */
export type PlatformStyle = PlatformKey | ''

export const ARTICLE_INVALID = '生文数据格式无效'

export function parseArticleRecord(value: unknown): ArticleRecord {
  ensure(isRecord(value), ARTICLE_INVALID)
  return {
    id: readField(value.id, '文章标识', 1, 200),
    ...readTexts(value),
    source: asText(value.source) || asText(value.sourceType),
    clientConfirmed: value.clientConfirmed === true,
    websitePublished: value.websitePublished === true,
    questionIds: readFieldList(value.questionIds, '文章提问词', 100),
    templateIds: readFieldList(value.templateIds, '文章指令'),
    imageUrls: readFieldList(value.imageUrls, '文章图片'),
    imageRefs: readImages(value.imageRefs),
    platformStyle: readPlatformStyle(value.platformStyle),
  }
}

export function parseArticleList(reply: unknown): ArticleRecord[] {
  if (Array.isArray(reply)) return reply.map(parseArticleRecord)
  ensure(isRecord(reply), ARTICLE_INVALID)
  ensure(Array.isArray(reply.items), '文章列表响应格式无效')
  return reply.items.map(parseArticleRecord)
}

export interface ManualArticle {
  title: string
  content: string
}

export interface ArticleEdit extends ManualArticle {
  /** The version from which the edit started. */
  expectedUpdatedAt: string
}

export function checkManualArticle(values: unknown): ManualArticle {
  ensure(isRecord(values), ARTICLE_INVALID)
  return {
    title: readField(values.title, '文章标题', 1, 200),
    content: readField(values.content, '文章正文', 1, 200_000, CONTROL_BUT_LINES),
  }
}

export function checkArticleEdit(values: unknown): ArticleEdit {
  ensure(isRecord(values), ARTICLE_INVALID)
  const { expectedUpdatedAt } = values
  ensure(typeof expectedUpdatedAt === 'string', '缺少文章版本，请重新打开编辑')
  return { ...checkManualArticle(values), expectedUpdatedAt }
}

export function readPlatformStyle(value: unknown): PlatformStyle {
  const style = value ?? ''
  ensure(style === '' || isPlatformKey(style), '投稿平台风格无效')
  return style
}

export function readFieldList(value: unknown, label: string, max = 20): string[] {
  return readDistinct(value, max, `${label}最多 ${max} 项`, (entry) =>
    readField(entry, label, 1, 2048),
  )
}

function readImages(value: unknown = []): ArticleImage[] {
  ensure(Array.isArray(value) && value.length <= 20, '文章素材关联无效')
  return value.map((entry) => {
    ensure(isRecord(entry), '素材信息格式无效')
    const assetId = readFact(entry.assetId, 200, '素材标识')
    const url = readFact(entry.url, 2048, '素材地址')
    ensure(assetId !== '' && url !== '', '文章素材关联不完整')
    return { assetId, url }
  })
}
