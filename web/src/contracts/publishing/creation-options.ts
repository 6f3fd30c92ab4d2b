import { hasOnlyKeys, isRecord, isWhole, oneOf } from '#bridge/shapes.ts'
import {
  DOUYIN_MUSIC_KEYWORD_MAX,
  isSohuDeclaration,
  type SohuDeclaration,
} from '../../domain/publishing-options.ts'
import { readFact, type Place } from '../media/material-info.ts'
import { ensure, isCalendarDate, pick, whole } from '../readers.ts'
import { CONTROL_OR_DELETE, isVisible, LONE_SURROGATE } from '../text-rules.ts'

/** What the user settles about a publication before its tasks are created. */

/** Articles go out with the images of their text, or without any. */
const IMAGE_POLICIES = ['require-images', 'text-only'] as const
export type ImagePolicy = (typeof IMAGE_POLICIES)[number]
export const isImagePolicy = oneOf(IMAGE_POLICIES)

/** Background music of an image note. The recommended one is the first that Douyin offers. */
export type DouyinMusic = { mode: 'none' | 'recommended' } | { mode: 'search'; keyword: string }

export function checkDouyinMusic(value: unknown): DouyinMusic {
  ensure(isRecord(value), '抖音配乐配置无效')
  const { mode, keyword } = value
  const isKnown = hasOnlyKeys(value, ['mode', 'keyword'])
  if (mode === 'none' || mode === 'recommended') {
    ensure(isKnown && (keyword === undefined || keyword === ''), '抖音配乐配置包含多余字段')
    return { mode }
  }
  ensure(mode === 'search', '抖音配乐模式无效')
  ensure(isKnown && typeof keyword === 'string', '请输入要搜索的抖音配乐关键词')
  ensure(
    !CONTROL_OR_DELETE.test(keyword) && !LONE_SURROGATE.test(keyword),
    '抖音配乐关键词包含无效字符',
  )
  const trimmed = keyword.trim()
  ensure(
    isVisible(trimmed) && trimmed.length <= DOUYIN_MUSIC_KEYWORD_MAX,
    `抖音配乐关键词长度须为 1～${DOUYIN_MUSIC_KEYWORD_MAX} 个字符`,
  )
  return { mode, keyword: trimmed }
}

export interface ArticleDeclaration {
  articleId: string
  declaration: SohuDeclaration
}

/** What Sohu is told about each of the selected articles. */
export function checkSohuDeclarations(
  list: unknown,
  articleIds: readonly string[],
): ArticleDeclaration[] {
  const message = '搜狐创作声明无效'
  const fields = { articleId: oneOf(articleIds), declaration: isSohuDeclaration }
  ensure(isArticleList(list), message)
  const declarations = list.map((entry) => {
    ensure(isRecord(entry) && hasOnlyKeys(entry, Object.keys(fields)), message)
    return pick(entry, fields, message)
  })
  ensure(namesEachOnce(declarations), message)
  return declarations
}

/** When and where an article plays; Ctrip asks for both. */
export interface CtripPublication {
  articleId: string
  capturedOn?: string
  location?: Place
}

export function checkCtripPublications(
  list: unknown,
  articleIds: readonly string[],
): CtripPublication[] {
  const message = '携程文章配置不属于本次选择或重复'
  ensure(isArticleList(list), '携程文章发布配置无效')
  const publications = list.map((entry) => {
    ensure(isRecord(entry), '素材信息格式无效')
    ensure(hasOnlyKeys(entry, ['articleId', 'capturedOn', 'location']), message)
    const publication: CtripPublication = pick(entry, { articleId: oneOf(articleIds) }, message)
    if (entry.capturedOn !== undefined) publication.capturedOn = readCapturedOn(entry.capturedOn)
    if (entry.location !== undefined) publication.location = readLocation(entry.location)
    return publication
  })
  ensure(namesEachOnce(publications), message)
  return publications
}

function readCapturedOn(value: unknown): string {
  const capturedOn = readFact(value, 10, '文章拍摄日期')
  ensure(capturedOn === '' || isCalendarDate(capturedOn), '请填写有效的文章拍摄日期')
  return capturedOn
}

function readLocation(value: unknown): Place {
  ensure(isRecord(value), '素材信息格式无效')
  ensure(hasOnlyKeys(value, ['name', 'address']), '文章地点字段无效')
  const name = readFact(value.name, 200, '文章地点名称')
  const address = readFact(value.address, 500, '文章地点地址')
  ensure(name !== '' && address !== '', '请同时填写文章地点名称和地址')
  return { name, address }
}

const isArticleList = (value: unknown): value is unknown[] =>
  Array.isArray(value) && isWhole(value.length, 1, 50)

const namesEachOnce = (options: readonly { articleId: string }[]): boolean =>
  new Set(options.map(({ articleId }) => articleId)).size === options.length

/** Publishes the articles in batches, every so many days. */
export interface BatchCadence {
  everyDays: number
  articlesPerRound: number
}

export function checkBatchCadence(value: unknown): BatchCadence {
  const message = '分批排期须每隔1～90天、每批1～50篇'
  const fields = { everyDays: whole(1, 90), articlesPerRound: whole(1, 50) }
  ensure(isRecord(value) && hasOnlyKeys(value, Object.keys(fields)), message)
  return pick(value, fields, message)
}
