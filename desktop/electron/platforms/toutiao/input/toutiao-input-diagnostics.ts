/**
 * What a page tells about failed input, as the end of a message. Only fixed symbols and bounded
 * numbers get there; whatever has another shape yields no text.
 */
import { isRecord, isWhole } from '#bridge/shapes.ts'
import { HIT_TAGS, MISS_KINDS } from '../toutiao-commands.ts'

const MAX_POINTS = 9
const MAX_EVENTS = 8
const MAX_NUMBER = 9999

const EVENT_SYMBOLS = new Map<unknown, string>([
  ['before', '前'],
  ['mousedown', '按'],
  ['mouseup', '放'],
  ['click', '点'],
])
const TARGET_SYMBOLS = new Map<unknown, string>([
  ['marker', '标'],
  ['body', '文'],
  ['other', '外'],
])

/** The pointer events around a click that didn't bring the caret to a marker. */
export function formatToutiaoInputTrace(events: unknown): string {
  if (!Array.isArray(events) || !isWhole(events.length, 1, MAX_EVENTS)) return ''
  const texts = events.map(formatEvent)
  if (texts.includes('')) return ''
  return `；点按诊断(可信/修饰/按键/次数/拦截/目标/折叠/正文内/长度)=${texts.join(',')}`
}

/** What lay over a field that could not be clicked. */
export function formatObscuredDiagnostic(value: unknown): string {
  if (!isRecord(value)) return ''
  const { targetTag, hitTags, ancestorCount, pointerEventsNone } = value
  if (!isTag(targetTag) || targetTag === 'NONE' || typeof pointerEventsNone !== 'boolean') return ''
  if (!Array.isArray(hitTags) || hitTags.length > MAX_POINTS || !hitTags.every(isTag)) return ''
  if (!isWhole(ancestorCount, 0, hitTags.length)) return ''
  return [
    `；命中诊断：字段=${targetTag}，命中=${hitTags.join('/') || 'NONE'}`,
    `，祖先命中=${ancestorCount}，pointer-events:none=${pointerEventsNone ? '是' : '否'}`,
    formatMisses(value.hitSummary, hitTags.length),
    formatGeometry(value.geometry),
  ].join('')
}

/** How far the editor's content is from what was pasted. */
export function formatFillDiagnostic(value: unknown): string {
  if (!isRecord(value)) return ''
  const lengths = [value.actualLength, value.expectedLength]
  const images = [value.actualImages, value.expectedImages]
  if (![...lengths, ...images].every(Number.isSafeInteger)) return ''
  const [title, text] = [value.titleMatches, value.textMatches].map((matches) =>
    matches ? '一致' : '不一致',
  )
  return `（回读：标题=${title}，正文=${text}，字数=${lengths.join('/')}，图片=${images.join('/')}）`
}

function formatEvent(event: unknown): string {
  if (!isRecord(event)) return ''
  const symbol = EVENT_SYMBOLS.get(event.type)
  const values = [
    bit(event.trusted),
    upTo(15, event.modifiers),
    upTo(31, event.buttons),
    upTo(9, event.detail),
    bit(event.prevented),
    TARGET_SYMBOLS.get(event.target),
    bit(event.collapsed),
    bit(event.within),
    upTo(MAX_NUMBER, event.length),
  ]
  return symbol && !values.includes(undefined) ? `${symbol}[${values.join('/')}]` : ''
}

function formatMisses(summary: unknown, points: number): string {
  if (!isRecord(summary)) return ''
  const counts = MISS_KINDS.map((kind) => upTo(MAX_POINTS, summary[kind]) ?? Number.NaN)
  if (counts.reduce((sum, count) => sum + count) !== points) return ''
  return `，点分类(外/祖/子编辑/只读/控件/框架/空)=${counts.join('/')}`
}

function formatGeometry(geometry: unknown): string {
  if (!isRecord(geometry) || !isWhole(geometry.zoomPercent, 1, MAX_NUMBER)) return ''
  const field = formatNumbers(geometry.field, 4)
  const host = formatNumbers(geometry.host, 2)
  const page = formatNumbers(geometry.document, 2)
  const scroll = formatNumbers(geometry.scroll, 2)
  if (!field || !host || !page || !scroll) return ''
  return `，字段框=${field}，视口=${host}/${page}，滚动=${scroll}，缩放%=${geometry.zoomPercent}`
}

function formatNumbers(list: unknown, length: number): string {
  if (!Array.isArray(list) || list.length !== length) return ''
  const entries = list.map((entry: unknown) => {
    if (entry === null) return '?'
    return isWhole(entry, -MAX_NUMBER, MAX_NUMBER) ? entry : undefined
  })
  return entries.includes(undefined) ? '' : `[${entries.join(',')}]`
}

function isTag(value: unknown): value is string {
  return typeof value === 'string' && HIT_TAGS.includes(value)
}

function bit(value: unknown): number | undefined {
  return typeof value === 'boolean' ? Number(value) : undefined
}

function upTo(max: number, value: unknown): number | undefined {
  return isWhole(value, 0, max) ? value : undefined
}
