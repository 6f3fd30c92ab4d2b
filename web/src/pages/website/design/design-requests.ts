import { call, path } from '../../../api/call.ts'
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

export const designRequests = {
  load: () => call('GET', '/website/design').then(readDesignReply),
  save: (body: object, idempotencyKey: string) =>
    call('PUT', '/website/design/draft', { body, idempotencyKey }),
  restore: (body: object, idempotencyKey: string) =>
    call('POST', '/website/design/restore', { body, idempotencyKey }),
  generate: (body: object | undefined, idempotencyKey: string) =>
    call('POST', '/website/design/generate', { body, idempotencyKey }),
  generationState: (requestId: string) => call('GET', path`/website/design/requests/${requestId}`),
  previewDraft: (design: WebsiteDesign, page: string, signal: AbortSignal) =>
    call('POST', '/website/design/preview-draft', { body: { design, page }, signal }).then(
      lenient({ html: asText }),
    ),
  previewTemplate: (query: Record<string, string | undefined>, signal: AbortSignal) =>
    call('GET', '/website/design/template-preview', { query, signal }).then(readTemplatePreview),
}
