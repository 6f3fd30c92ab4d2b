import { WebsiteDesignApi } from '../../../api/website-design.ts'
import { asFlag, asText, lenient } from '../../../contracts/lenient.ts'
import { readPages } from '../preview/saved-preview.ts'
import { readDesignReply } from './model/design-reply.ts'
import type { WebsiteDesign } from './model/design.ts'

const readTemplatePreview = lenient({
  html: asText,
  pages: readPages,
  source: asText,
  hasDraft: asFlag,
  page: asText,
})

export function loadDesign() {
  return WebsiteDesignApi.load().then(readDesignReply)
}

export function loadDraftPreview(design: WebsiteDesign, page: string, signal: AbortSignal) {
  return WebsiteDesignApi.previewDraft(design, page, signal).then(lenient({ html: asText }))
}

export function loadTemplatePreview(
  query: Record<string, string | undefined>,
  signal: AbortSignal,
) {
  return WebsiteDesignApi.previewTemplate(query, signal).then(readTemplatePreview)
}
