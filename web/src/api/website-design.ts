import { call, path, write } from './call.ts'

/** The requests that design, preview and publish the website. Callers read the replies. */
export const WebsiteDesignApi = {
  load: () => call('GET', '/website/design'),

  save: (body: object, idempotencyKey: string) =>
    write('PUT', '/website/design/draft', { body, idempotencyKey }),

  restore: (body: object, idempotencyKey: string) =>
    write('POST', '/website/design/restore', { body, idempotencyKey }),

  generate: (body: object | undefined, idempotencyKey: string) =>
    write('POST', '/website/design/generate', { body, idempotencyKey }),

  generationState: (requestId: string) => call('GET', path`/website/design/requests/${requestId}`),

  previewDraft: (design: object, page: string, signal: AbortSignal) =>
    call('POST', '/website/design/preview-draft', { body: { design, page }, signal }),

  previewTemplate: (query: Record<string, string | undefined>, signal: AbortSignal) =>
    call('GET', '/website/design/template-preview', { query, signal }),

  /** A page of what would go live now, with the token that publishes it. */
  previewSaved: (page: string, signal?: AbortSignal) =>
    call('GET', '/website/preview', { query: { page }, signal }),

  /** The service publishes what the token's preview showed, or nothing. */
  publish: (previewToken: string, idempotencyKey: string) =>
    write('POST', '/website/publish', { body: { previewToken }, idempotencyKey }),
}
