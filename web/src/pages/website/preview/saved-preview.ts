import { WebsiteDesignApi } from '../../../api/website-design.ts'
import { asFlag, asText, lenient, lenientList } from '../../../contracts/lenient.ts'
import { asObject, readId } from '../../../contracts/readers.ts'

const readPageList = lenientList({ slug: asText, title: asText })

/** A reply that names no pages has a home page at least. */
export function readPages(value: unknown) {
  return Array.isArray(value) ? readPageList(value) : [{ slug: 'home', title: '首页' }]
}

const readPreview = lenient({
  html: asText,
  design: asFlag,
  previewToken: asText,
  publishedRevision: readId,
  /** Unknown when the service doesn't say. */
  pendingChanges: (value: unknown) => (typeof value === 'boolean' ? value : undefined),
  sources: asObject,
  pages: readPages,
  domain: (value: unknown) => asText(value).trim(),
})
export type SavedPreview = ReturnType<typeof readPreview>

/** A page of what would go live now. */
export function loadSavedPreview(page: string, signal?: AbortSignal): Promise<SavedPreview> {
  return WebsiteDesignApi.previewSaved(page, signal).then(readPreview)
}
