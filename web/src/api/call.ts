import { hasOnlyKeys, isRecord, oneOf } from '#bridge/shapes.ts'
import { apiRequest, articleKeyInit, jsonBody } from './request.ts'
import { isMissing, noteWriteFailure } from './write-outcome.ts'

/** What a caller may decide about any request. */
export interface CallOptions {
  signal?: AbortSignal
  retainSession?: boolean
}

/** A record's version, as the service told it: only a write that sends it back is sure to be new. */
export type Version = string | number

/** Empties a recycle bin: the dry run names the ids that may go, the confirmed run deletes them. */
export type RecyclePurge =
  | { dryRun: true }
  | { dryRun?: never; confirm: true; ids: readonly string[] }

interface CallParts extends CallOptions {
  /** Pairs in the order given. A list repeats its name; what is undefined is left out. */
  query?: Record<string, string | number | readonly string[] | undefined>
  /** Sent as JSON, form data as it is. Without one the request has no body at all. */
  body?: unknown
  /** Makes it safe to send the same write again. */
  idempotencyKey?: string
  articleKey?: string
  /** The caller's check has words of its own for a proxy's page, and gets to see it. */
  checksReply?: boolean
}

/**
 * One request of the service table. The entries of a family file all look alike:
 *
 *     getArticle: (articleId: string) =>
 *       call('GET', path`/generation/${articleId}`).then(parseArticleRecord),
 *
 * What changes something is a `write`. A POST that only asks is a `call`.
 */
export function call(
  verb: 'GET' | 'POST' | 'PUT' | 'PATCH' | 'DELETE',
  address: string,
  { query = {}, body, idempotencyKey, articleKey, checksReply, ...options }: CallParts = {},
): Promise<unknown> {
  const headers = new Headers(articleKeyInit(articleKey).headers)
  if (idempotencyKey) headers.set('Idempotency-Key', idempotencyKey)
  const pairs = formQuery(query)
  const reply = apiRequest(pairs ? `${address}?${pairs}` : address, {
    ...options,
    method: verb,
    headers,
    body: body === undefined || body instanceof FormData ? body : jsonBody(body),
  })
  return checksReply ? reply : reply.then(requireAnswer)
}

/**
 * A request that changes something. Whoever sees it fail can ask `mayHaveHappened`: also a reply that
 * can't be read says nothing of what was done.
 *
 *     updateArticle: (articleId: string, edit: ArticleEdit, idempotencyKey?: string) =>
 *       write(
 *         'PUT',
 *         path`/generation/${articleId}`,
 *         { body: edit, idempotencyKey },
 *         parseArticleRecord,
 *       ),
 */
export async function write<T = unknown>(
  verb: 'POST' | 'PUT' | 'PATCH' | 'DELETE',
  address: string,
  parts?: CallParts,
  parse?: (reply: unknown) => T,
): Promise<T> {
  try {
    const reply = await call(verb, address, parts)
    return parse ? parse(reply) : (reply as T)
  } catch (error) {
    // Browsers repeat a deletion whose connection broke, and the first may have done its work. Of
    // several rows the others may still be there.
    const isGone = isMissing(error) && !namesSeveralRows(parts?.body)
    if (verb === 'DELETE' && !parse && isGone) return undefined as T
    noteWriteFailure(error)
    throw error
  }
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

/** One row stands in the address. Several are listed in the body, whatever the list is called there. */
function namesSeveralRows(body: unknown): boolean {
  return (
    isRecord(body) && Object.values(body).some((list) => Array.isArray(list) && list.length > 1)
  )
}

/** A server that has nothing to tell may send the name of its status as the body. */
const isSuccessWord = oneOf(['OK', 'Created', 'Accepted'])

/**
 * A proxy's page arrives as nothing but an `error`, whatever its status. After a write it is no
 * success, and after a read no empty list, which the next save would send back as the whole. It fails
 * like a lost connection, after which nobody knows either.
 */
function requireAnswer(reply: unknown): unknown {
  const text = isRecord(reply) && hasOnlyKeys(reply, ['error']) && reply.error
  if (text && !isSuccessWord(text)) {
    throw new TypeError('the network answered in place of the service')
  }
  return reply
}

function formQuery(query: NonNullable<CallParts['query']>): string {
  const pairs = new URLSearchParams()
  for (const [name, value] of Object.entries(query)) {
    if (value === undefined) continue
    for (const one of [value].flat()) pairs.append(name, String(one))
  }
  return pairs.toString()
}
