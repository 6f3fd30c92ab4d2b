/** How the request for the cards describes its images, without their addresses. */
import { isRecord } from '#bridge/shapes.ts'
import { sha256 } from '../../../core/digest.ts'
import { listOf } from '../../../core/foreign-data.ts'
import { XHS_LAYOUT_LIMITS as LIMITS } from '../layout/layout-contract.ts'
import { ownValue, plainList } from '../shared/plain-data.ts'
import { words } from '../shared/step-row.ts'
import { jsonType } from './body-projection.ts'
import { isNumberFrom, MAX_NUMBER, tryJson } from './bounded-json.ts'

const MAX_VISITS = 30_000
const MAX_MEMBERS = 40
const MEASURES = ['width', 'height', 'percent']
const KNOWN_NAMES = new Set(
  words(`
    imgs src desc width height percent left uuid textAlign hasSplit name fileId file_id url
    previewUrl size type status naturalWidth naturalHeight id
  `),
)

type Shape = Record<string, string | number>[]

export interface ImageShape {
  card: number
  attrs: Shape
  images: Shape[]
}

/** From the last card backwards. */
export function imageShapes(requestBody: string): ImageShape[] {
  const article = tryJson(ownValue(tryJson(requestBody), 'article_content'))
  const cards = plainList(ownValue(article, 'cards'), LIMITS.cards) ?? []
  const waiting = cards.map((node, card) => ({ node, card }))
  const shapes: ImageShape[] = []
  for (let visits = 0; visits < MAX_VISITS && shapes.length < LIMITS.images; visits += 1) {
    const next = waiting.pop()
    if (!next) break
    const { node, card } = next
    if (!isRecord(node)) continue
    if (node.type === 'image') {
      const images = listOf(ownValue(node.attrs, 'imgs')).slice(0, LIMITS.images).map(shapeOf)
      shapes.push({ card, attrs: shapeOf(node.attrs), images })
    } else {
      for (const child of listOf(node.content)) waiting.push({ node: child, card })
    }
  }
  return shapes
}

function shapeOf(holder: unknown): Shape {
  const members = isRecord(holder) ? Object.entries(holder).slice(0, MAX_MEMBERS) : []
  return members.map(([name, value]) => ({
    ...(KNOWN_NAMES.has(name) ? { name } : { nameSha256: sha256(name), nameLength: name.length }),
    type: jsonType(value),
    ...(typeof value === 'string' && { length: value.length }),
    ...(typeof value === 'string' && name === 'src' && { scheme: schemeOf(value) }),
    ...(MEASURES.includes(name) && isNumberFrom(-MAX_NUMBER, value) && { boundedNumber: value }),
  }))
}

function schemeOf(address: string): string {
  return /^(https?|blob):/u.exec(address)?.[1] ?? 'other'
}
