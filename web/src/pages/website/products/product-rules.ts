import { ensure } from '../../../contracts/readers.ts'
import {
  limitSortOrder,
  readProductRecord,
  type ProductKnowledgeItem,
  type WebsiteProduct,
} from '../../../contracts/website/products.ts'

export const PRODUCTS_MAX = 100
export const PRODUCT_KNOWLEDGE_MAX = 20

/** Knowledge saved in the very second of a build is in the page. */
const STALE_AFTER_MS = 1000

/** The linked knowledge that has changed since the product's page was built. */
export function staleKnowledgeTitles(
  product: WebsiteProduct,
  knowledge: readonly ProductKnowledgeItem[],
): string[] {
  if (!product.generated) return []
  const builtAt = Date.parse(product.updatedAt)
  return product.knowledgeIds
    .flatMap((id) => knowledge.find((item) => item.id === id) ?? [])
    .filter(({ updatedAt }) => Date.parse(updatedAt) > builtAt + STALE_AFTER_MS)
    .map(({ title }) => title)
}

export function checkProductNames(products: readonly WebsiteProduct[]): void {
  const names = products.map(({ name }) => name.trim())
  ensure(!names.includes(''), '产品名称不能为空')
  ensure(new Set(names).size === names.length, '产品名称不能重复')
}

/** It comes last in the site's menu. */
export function newProduct(name: string, others: readonly WebsiteProduct[]): WebsiteProduct {
  const last = Math.max(-1, ...others.map(({ sortOrder }) => sortOrder))
  const key = `p-${Math.random().toString(36).slice(2, 10)}${Date.now().toString(36)}`
  return readProductRecord({ key, name: name.trim(), sortOrder: limitSortOrder(last + 1) })
}
