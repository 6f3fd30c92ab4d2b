import { apiRequest, articleKeyInit, jsonBody } from './request.ts'

/** What a caller may decide about any request. */
export interface CallOptions {
  signal?: AbortSignal
  retainSession?: boolean
}

/** A record's version, as the service told it: only a write that sends it back is sure to be new. */
export type Version = string | number

/** Empties a recycle bin: the dry run names the ids that may go, the confirmed run deletes them. */
export type RecyclePurge = { dryRun: true } | { confirm: true; ids: readonly string[] }

interface CallParts extends CallOptions {
  /** Pairs in the order given. A list repeats its name; what is undefined is left out. */
  query?: Record<string, string | number | readonly string[] | undefined>
  /** Sent as JSON, form data as it is. Without one the request has no body at all. */
  body?: unknown
  /** Makes it safe to send the same write again. */
  idempotencyKey?: string
  articleKey?: string
}

/**
 * One request of the service table. The entries of a family file all look alike:
 *
 *     updateArticle: (articleId: string, edit: ArticleEdit, idempotencyKey?: string) =>
 *       call('PUT', path`/generation/${articleId}`, { body: edit, idempotencyKey }).then(
 *         parseArticleRecord,
 *       ),
 */
export function call(
  verb: 'GET' | 'POST' | 'PUT' | 'PATCH' | 'DELETE',
  address: string,
  { query = {}, body, idempotencyKey, articleKey, ...options }: CallParts = {},
): Promise<unknown> {
  const headers = new Headers(articleKeyInit(articleKey).headers)
  if (idempotencyKey) headers.set('Idempotency-Key', idempotencyKey)
  const pairs = formQuery(query)
  return apiRequest(pairs ? `${address}?${pairs}` : address, {
    ...options,
    method: verb,
    headers,
    body: body === undefined || body instanceof FormData ? body : jsonBody(body),
  })
}

/** An address whose inserted values can't add segments or parameters to it. */
export function path(texts: TemplateStringsArray, ...values: readonly string[]): string {
  return String.raw({ raw: texts }, ...values.map(encodeURIComponent))
}

/** A form whose files all have the same name. */
export function filesForm(name: string, files: readonly File[]): FormData {
  const form = new FormData()
  for (const file of files) form.append(name, file)
  return form
}

function formQuery(query: NonNullable<CallParts['query']>): string {
  const pairs = new URLSearchParams()
  for (const [name, value] of Object.entries(query)) {
    if (value === undefined) continue
    for (const one of [value].flat()) pairs.append(name, String(one))
  }
  return pairs.toString()
}
