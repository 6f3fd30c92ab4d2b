/** What the request asks the platform to paint. A node that could paint anything else is refused. */
import { isWellFormedText } from '#bridge/shapes.ts'
import { XHS_LAYOUT_LIMITS as LIMITS, type TextItem } from '../layout/layout-contract.ts'
import { assetKey } from '../shared/asset-key.ts'
import { isPlainObject, ownValue, plainList, plainRecord } from '../shared/plain-data.ts'
import { must, refuse } from '../shared/refused.ts'
import { words } from '../shared/step-row.ts'
import { isMetadata, isNumberFrom } from './bounded-json.ts'

const OVER_BUDGET = 'generation-budget-exceeded'
const UNKNOWN_NODE = 'unknown-semantic-node'
const MAX_MARKS = 8
const MARKS: readonly unknown[] = words('bold italic underline strike code textStyle')
const INLINE_NODES: readonly unknown[] = ['text', 'hardBreak']
/** Names under which an image could carry content past the comparison. */
const SEMANTIC_IMAGE_NAMES = words(
  'content text src desc html innerhtml outerhtml innertext textcontent srcset href url caption alt',
)

export type CardItem = TextItem | { readonly kind: 'image'; readonly assetKey: string }

/** What all cards so far have used of the limits. */
type Totals = Record<'nodes' | 'text' | 'images', number>

export function requestCards(cards: readonly unknown[]): CardItem[][] {
  const totals = { nodes: 0, text: 0, images: 0 }
  return cards.map((value) => {
    const card = plainRecord(value, ['type', 'content'])
    const nodes = plainList(card?.content, LIMITS.items)
    must(card?.type === 'doc' && nodes, 'request-card-schema-invalid')
    return nodes.flatMap((node) => itemsOf(node, totals))
  })
}

function itemsOf(node: unknown, totals: Totals): CardItem[] {
  totals.nodes += 1
  must(totals.nodes <= LIMITS.items, OVER_BUDGET)
  must(isPlainObject(node), 'request-node-schema-invalid')
  switch (node.type) {
    case 'paragraph':
      return paragraphItems(node, totals)
    case 'text':
      return [textItem(node, totals)]
    case 'hardBreak':
      must(plainRecord(node, ['type']), 'request-break-schema-invalid')
      return [{ kind: 'text', text: '\n' }]
    case 'image':
      return imageItems(node, totals)
    default:
      return refuse(UNKNOWN_NODE)
  }
}

function paragraphItems(node: object, totals: Totals): CardItem[] {
  const paragraph = plainRecord(node, ['type'], ['attrs', 'content'])
  const { attrs = {}, content = [] } = paragraph ?? {}
  must(paragraph && Array.isArray(content), 'request-paragraph-schema-invalid')
  must(isMetadata(attrs), 'request-paragraph-metadata-invalid')
  return content.flatMap((child) => {
    must(INLINE_NODES.includes(ownValue(child, 'type')), UNKNOWN_NODE)
    return itemsOf(child, totals)
  })
}

function textItem(node: object, totals: Totals): CardItem {
  const { text, marks = [] } = plainRecord(node, ['type', 'text'], ['marks']) ?? {}
  must(isWellFormedText(text, LIMITS.text), 'request-text-schema-invalid')
  must(plainList(marks, MAX_MARKS)?.every(isMark), UNKNOWN_NODE)
  totals.text += text.length
  must(totals.text <= LIMITS.text, OVER_BUDGET)
  return { kind: 'text', text }
}

function isMark(value: unknown): boolean {
  const { type, attrs = {} } = plainRecord(value, ['type'], ['attrs']) ?? {}
  return MARKS.includes(type) && isMetadata(attrs)
}

function imageItems(node: object, totals: Totals): CardItem[] {
  const image = plainRecord(node, ['type', 'attrs'])
  must(image, 'request-image-node-invalid')
  must(isPlainObject(image.attrs) && 'imgs' in image.attrs, 'request-image-attrs-invalid')
  const { imgs, ...others } = image.attrs
  const hasContent = Object.keys(others).some((name) =>
    SEMANTIC_IMAGE_NAMES.includes(name.toLowerCase()),
  )
  must(!hasContent && isMetadata(others), 'request-image-attrs-invalid')
  const entries = plainList(imgs, LIMITS.images)
  must(entries?.length, 'request-image-list-invalid')
  return entries.map((entry) => {
    const key = keyOfEntry(entry)
    must(key, 'request-image-invalid')
    totals.images += 1
    must(totals.images <= LIMITS.images, OVER_BUDGET)
    return { kind: 'image', assetKey: key }
  })
}

/** Empty for an image with a description, or one whose upload hasn't ended. */
function keyOfEntry(value: unknown): string {
  const entry = plainRecord(value, ['src'], ['desc', 'width', 'height', 'percent', 'uuid'])
  const { src, desc = '', width = 0, height = 0, percent = 100, uuid = '' } = entry ?? {}
  const isPlain =
    desc === '' &&
    isNumberFrom(-1, width) &&
    isNumberFrom(-1, height) &&
    (percent === 100 || percent === '100') &&
    isWellFormedText(uuid, 128)
  return isPlain ? assetKey(src, 'generation') : ''
}
