import { asCount, asFlag, asText, lenient } from '../lenient.ts'
import { asObject, listFromReply, numberOr, readId } from '../readers.ts'

export const PRODUCT_SORT_MAX = 1_000_000

export const readProductRecord = lenient({
  /** Empty until the service has stored the product. */
  id: readId,
  key: readId,
  name: asText,
  knowledgeIds: (value) => (Array.isArray(value) ? value.map(readId).filter(Boolean) : []),
  coverImageId: readId,
  coverUrl: asText,
  visible: (value) => value !== false,
  generated: asFlag,
  sortOrder: asCount,
  /** The built page. The console never shows it, and sends it back as it came. */
  content: asText,
  html: asText,
  updatedAt: asText,
})
export type WebsiteProduct = ReturnType<typeof readProductRecord>

export function readProducts(reply: unknown): WebsiteProduct[] {
  return listFromReply(reply).map(readProductRecord)
}

const readKnowledgeItem = lenient({ id: readId, title: asText, updatedAt: asText })
export type ProductKnowledgeItem = ReturnType<typeof readKnowledgeItem>

export function readProductKnowledge(reply: unknown): ProductKnowledgeItem[] {
  return listFromReply(asObject(reply).knowledgeItems)
    .map(readKnowledgeItem)
    .filter(({ id }) => id !== '')
    .map((item) => ({ ...item, title: item.title || item.id }))
}

/** The service calls a product a category. */
export function toProductPayload(products: readonly WebsiteProduct[]) {
  const categories = products.map((product, index) => {
    const { id, name, sortOrder, coverUrl: _shown, updatedAt: _built, ...members } = product
    return {
      ...(id && { id }),
      ...members,
      name: name.trim(),
      sortOrder: limitSortOrder(numberOr(sortOrder, index)),
    }
  })
  return { categories }
}

export function limitSortOrder(sortOrder: number): number {
  return Math.min(Math.max(sortOrder, 0), PRODUCT_SORT_MAX)
}
