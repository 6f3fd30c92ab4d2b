/** How a body is built, for the day on which the platform changes it. Values appear only as digests. */
import { isRecord, isWellFormedText } from '#bridge/shapes.ts'
import { sha256 } from '../../../core/digest.ts'
import { ownValue } from '../shared/plain-data.ts'
import { must, reasonOf } from '../shared/refused.ts'
import { words } from '../shared/step-row.ts'
import { MAX_BODY, tryJson } from './bounded-json.ts'

const MAX_ROWS = 256
const MAX_DEPTH = 12
const MAX_KEYS = 32
const MAX_ITEMS = 4
const MAX_PATH = 2048

const KNOWN_KEYS = new Set(
  words(`
    data code success message msg result error errors articleContent article_content albumId
    album_id articleImages article_images config cover cards type content text attrs marks imgs src
    url desc width height title titleText title_text authorText author_text readingStats
    reading_stats summeryText summery_text summary themeId theme_id colorMap color_map styleType
    style_type imgPath img_path coverImages cover_images id fileId file_id account token signature
    blob name version size index image images font fontSize font_size color align bold italic
  `),
)

const NODE_TYPES = new Set(
  words(`
    text paragraph heading image doc document hardBreak hard_break bulletList orderedList listItem
    blockquote codeBlock
  `),
)

export interface XiaohongshuGenerationProjection {
  bytes: number
  sha256: string
  parsed: boolean
  reason: string
  /** A part of the value was left out. */
  sampled: boolean
  shapeComplete: boolean
  nodes: ({ path: string; type: string } & Record<string, unknown>)[]
  /** The article, which the body holds as a JSON text of its own. */
  embedded: { field: string; length: number; sha256: string; parsed: boolean; reason: string }[]
}

type Projection = XiaohongshuGenerationProjection

export function summarize(text: string): Projection {
  must(isWellFormedText(text, Infinity), 'body-format-invalid')
  const bytes = Buffer.byteLength(text)
  must(bytes <= MAX_BODY, 'body-limit')
  const root = tryJson(text)
  const projection: Projection = {
    bytes,
    sha256: sha256(text),
    parsed: root !== undefined,
    reason: 'json-invalid',
    sampled: false,
    shapeComplete: false,
    nodes: [],
    embedded: [],
  }
  if (!projection.parsed) return projection
  try {
    visit(projection, root, { path: '$', depth: 0 })
    for (const field of ['articleContent', 'article_content']) {
      visitEmbedded(projection, field, ownValue(root, field))
    }
    const { sampled, embedded } = projection
    projection.reason = sampled ? 'shape-sampled' : 'shape-complete'
    projection.shapeComplete = !sampled && embedded.every(({ parsed }) => parsed)
  } catch (error) {
    projection.reason = reasonOf(error, 'schema-invalid')
    projection.sampled ||= projection.reason !== 'schema-invalid'
  }
  return projection
}

export function jsonType(value: unknown): string {
  if (value === null) return 'null'
  return Array.isArray(value) ? 'array' : typeof value
}

function visitEmbedded(projection: Projection, field: string, text: unknown): void {
  if (typeof text !== 'string') return
  const document = tryJson(text)
  const parsed = document !== undefined
  const reason = parsed ? 'shape-only' : 'embedded-json-invalid'
  projection.embedded.push({ field, ...digestOf(text), parsed, reason })
  if (parsed) visit(projection, document, { path: `$.${field}::<json>`, depth: 0 })
}

function visit(
  projection: Projection,
  value: unknown,
  { path, depth, key }: { path: string; depth: number; key?: string },
): void {
  must(depth <= MAX_DEPTH, 'schema-depth-limit')
  must(projection.nodes.length < MAX_ROWS && path.length <= MAX_PATH, 'schema-node-limit')
  projection.nodes.push({ path, type: jsonType(value), ...describe(value, key) })
  if (Array.isArray(value)) {
    projection.sampled ||= value.length > MAX_ITEMS
    for (const [index, item] of value.slice(0, MAX_ITEMS).entries()) {
      visit(projection, item, { path: `${path}[${index}]`, depth: depth + 1 })
    }
  } else if (isRecord(value)) {
    const members = Object.entries(value)
    projection.sampled ||= members.length > MAX_KEYS
    for (const [name, member] of members.slice(0, MAX_KEYS)) {
      const step = KNOWN_KEYS.has(name) ? name : `#${sha256(name)}`
      visit(projection, member, { path: `${path}.${step}`, depth: depth + 1, key: name })
    }
  }
}

function describe(value: unknown, key: string | undefined): object {
  if (typeof value === 'string') {
    return {
      ...digestOf(value),
      ...(key === 'type' && NODE_TYPES.has(value) && { nodeType: value }),
    }
  }
  if (typeof value === 'number') {
    const kind = { finite: Number.isFinite(value), integer: Number.isInteger(value) }
    return { ...kind, sha256: sha256(String(value)) }
  }
  if (typeof value === 'boolean') return { sha256: sha256(String(value)) }
  if (Array.isArray(value)) {
    return { count: value.length, sampleCount: Math.min(value.length, MAX_ITEMS) }
  }
  if (!isRecord(value)) return {}
  const names = Object.keys(value)
  const keys = names
    .slice(0, MAX_KEYS)
    .map((name) => (KNOWN_KEYS.has(name) ? { name } : digestOf(name)))
  return { keyCount: names.length, keys }
}

function digestOf(text: string): { length: number; sha256: string } {
  return { length: text.length, sha256: sha256(text) }
}
