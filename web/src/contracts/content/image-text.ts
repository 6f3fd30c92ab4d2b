import { isRecord } from '#bridge/shapes.ts'
import {
  IMAGE_TEXT_FAILURE_LABELS,
  IMAGE_TEXT_ITEM_STATUS_LABELS,
  IMAGE_TEXT_STATUS_LABELS,
  IMAGE_TEXT_TEMPLATE_LABELS,
} from '../../domain/image-text.ts'
import {
  asCount,
  asFlag,
  asText,
  lenient,
  lenientList,
  lenientPart,
  textOrNull,
  type Read,
} from '../lenient.ts'
import { asObject, ensure, isNumber, keyOf, nameList, text } from '../readers.ts'

/** Credits: set aside with the order, taken for images that succeeded, given back for the others. */
const AMOUNTS = { reserved: readAmount, settled: readAmount, refunded: readAmount }
export type ImageTextAmounts = Read<typeof AMOUNTS>

/** What the image's file tells machines about its origin. */
const readLabel = lenientPart({
  model: asText,
  supplierReceiptId: asText,
  taskId: asText,
  generatedAt: asText,
})

const readItems = lenientList({
  index: asCount,
  status: keyOr(IMAGE_TEXT_ITEM_STATUS_LABELS, 'pending'),
  failureKind: keyOr(IMAGE_TEXT_FAILURE_LABELS, null),
  ...AMOUNTS,
  supplierReceiptId: textOrNull,
  rawImageId: textOrNull,
  /** The finished image, with the texts set into it. */
  composedImageId: textOrNull,
  implicitLabel: readImplicitLabel,
  /** The image says visibly that it was generated. */
  explicitLabel: asFlag,
})
export type ImageTextItem = ReturnType<typeof readItems>[number]

const readGeneration = lenient({
  id: asText,
  template: keyOr(IMAGE_TEXT_TEMPLATE_LABELS, 'science'),
  topic: asText,
  imageCount: asCount,
  unitPrice: readAmount,
  status: keyOr(IMAGE_TEXT_STATUS_LABELS, 'queued'),
  items: readItems,
  ...AMOUNTS,
  createdAt: asText,
  updatedAt: asText,
})
/** An order of one or more images. */
export type ImageTextGeneration = ReturnType<typeof readGeneration>

const readWorkMembers = lenient({
  id: asText,
  generationId: asText,
  title: asText,
  template: keyOr(IMAGE_TEXT_TEMPLATE_LABELS, 'science'),
  status: keyOr(IMAGE_TEXT_STATUS_LABELS, 'queued'),
  coverImageId: textOrNull,
  imageIds: nameList,
  ...AMOUNTS,
  createdAt: asText,
})
/** What a generation has brought about. */
export type ImageTextWork = ReturnType<typeof readWorkMembers>

export interface ImageTextWorkDetail extends ImageTextWork {
  items: ImageTextItem[]
}

export function parseImageTextGeneration(value: unknown): ImageTextGeneration {
  ensure(isRecord(value) && text(1)(value.id), '图文生成单响应无效')
  return readGeneration(value)
}

export function parseImageTextWorks(reply: unknown): ImageTextWork[] {
  const works = isRecord(reply) ? reply.works : reply
  return Array.isArray(works) ? works.map(readWork) : []
}

export function parseImageTextWork(reply: unknown): ImageTextWorkDetail {
  const { work, items } = asObject(reply)
  return { ...readWork(isRecord(work) ? work : reply), items: readItems(items) }
}

function readWork(value: unknown): ImageTextWork {
  ensure(isRecord(value) && text(1)(value.id), '图文作品响应无效')
  return readWorkMembers(value)
}

function readImplicitLabel(value: unknown) {
  const label = readLabel(value)
  return label?.model && label.taskId ? label : null
}

function readAmount(value: unknown): number {
  return isNumber(value) && value > 0 ? value : 0
}

/** The value if the table has it as a key. */
function keyOr<K extends string, F extends string | null>(
  table: Readonly<Record<K, string>>,
  fallback: F,
) {
  const isKey = keyOf(table)
  return (value: unknown): K | F => (isKey(value) ? value : fallback)
}
