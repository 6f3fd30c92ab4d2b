import { isRecord } from '#bridge/shapes.ts'
import {
  IMAGE_TEXT_FAILURE_LABELS,
  IMAGE_TEXT_ITEM_STATUS_LABELS,
  IMAGE_TEXT_STATUS_LABELS,
  IMAGE_TEXT_TEMPLATE_LABELS,
  type ImageTextFailure,
  type ImageTextItemStatus,
  type ImageTextStatus,
  type ImageTextTemplate,
} from '../../domain/image-text.ts'
import { asObject, ensure, isNumber, keyOf, nameList, numberOr, text, textOr } from '../readers.ts'

/** Credits: set aside with the order, taken for images that succeeded, given back for the others. */
export interface ImageTextAmounts {
  reserved: number
  settled: number
  refunded: number
}

export interface ImageTextItem extends ImageTextAmounts {
  index: number
  status: ImageTextItemStatus
  failureKind: ImageTextFailure | null
  supplierReceiptId: string | null
  rawImageId: string | null
  /** The finished image, with the texts set into it. */
  composedImageId: string | null
  implicitLabel: ImplicitLabel | null
  /** The image says visibly that it was generated. */
  explicitLabel: boolean
}

/** What the image's file tells machines about its origin. */
interface ImplicitLabel {
  model: string
  supplierReceiptId: string
  taskId: string
  generatedAt: string
}

/** An order of one or more images. */
export interface ImageTextGeneration extends ImageTextAmounts {
  id: string
  template: ImageTextTemplate
  topic: string
  imageCount: number
  unitPrice: number
  status: ImageTextStatus
  items: ImageTextItem[]
  createdAt: string
  updatedAt: string
}

/** What a generation has brought about. */
export interface ImageTextWork extends ImageTextAmounts {
  id: string
  generationId: string
  title: string
  template: ImageTextTemplate
  status: ImageTextStatus
  coverImageId: string | null
  imageIds: string[]
  createdAt: string
}

export interface ImageTextWorkDetail extends ImageTextWork {
  items: ImageTextItem[]
}

export function parseImageTextGeneration(value: unknown): ImageTextGeneration {
  ensure(isRecord(value) && text(1)(value.id), '图文生成单响应无效')
  return {
    id: value.id,
    template: keyOr(IMAGE_TEXT_TEMPLATE_LABELS, value.template, 'science'),
    topic: textOr(value.topic, ''),
    imageCount: numberOr(value.imageCount, 0),
    unitPrice: readAmount(value.unitPrice),
    status: keyOr(IMAGE_TEXT_STATUS_LABELS, value.status, 'queued'),
    items: readItems(value.items),
    ...readAmounts(value),
    createdAt: textOr(value.createdAt, ''),
    updatedAt: textOr(value.updatedAt, ''),
  }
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
  return {
    id: value.id,
    generationId: textOr(value.generationId, ''),
    title: textOr(value.title, ''),
    template: keyOr(IMAGE_TEXT_TEMPLATE_LABELS, value.template, 'science'),
    status: keyOr(IMAGE_TEXT_STATUS_LABELS, value.status, 'queued'),
    coverImageId: textOr(value.coverImageId, null),
    imageIds: nameList(value.imageIds),
    ...readAmounts(value),
    createdAt: textOr(value.createdAt, ''),
  }
}

function readItems(value: unknown): ImageTextItem[] {
  return Array.isArray(value) ? value.filter(isRecord).map(readItem) : []
}

function readItem(item: Record<string, unknown>): ImageTextItem {
  return {
    index: numberOr(item.index, 0),
    status: keyOr(IMAGE_TEXT_ITEM_STATUS_LABELS, item.status, 'pending'),
    failureKind: keyOr(IMAGE_TEXT_FAILURE_LABELS, item.failureKind, null),
    ...readAmounts(item),
    supplierReceiptId: textOr(item.supplierReceiptId, null),
    rawImageId: textOr(item.rawImageId, null),
    composedImageId: textOr(item.composedImageId, null),
    implicitLabel: readImplicitLabel(item.implicitLabel),
    explicitLabel: item.explicitLabel === true,
  }
}

function readImplicitLabel(value: unknown): ImplicitLabel | null {
  if (!isRecord(value)) return null
  const model = textOr(value.model, '')
  const taskId = textOr(value.taskId, '')
  if (model === '' || taskId === '') return null
  return {
    model,
    supplierReceiptId: textOr(value.supplierReceiptId, ''),
    taskId,
    generatedAt: textOr(value.generatedAt, ''),
  }
}

function readAmounts(value: Record<string, unknown>): ImageTextAmounts {
  return {
    reserved: readAmount(value.reserved),
    settled: readAmount(value.settled),
    refunded: readAmount(value.refunded),
  }
}

function readAmount(value: unknown): number {
  return isNumber(value) && value > 0 ? value : 0
}

/** The value if the table has it as a key. */
function keyOr<K extends string, F>(
  table: Readonly<Record<K, string>>,
  value: unknown,
  fallback: F,
): K | F {
  return keyOf(table)(value) ? value : fallback
}
