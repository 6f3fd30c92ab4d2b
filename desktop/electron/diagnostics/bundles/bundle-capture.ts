import { isWhole } from '#bridge/shapes.ts'
import { listOf, membersOf } from '../../core/foreign-data.ts'
import { httpFetch, type HttpFetch } from '../../core/http.ts'
import { deadline } from '../../core/timers.ts'
import { redactBundleText } from './bundle-redaction.ts'
import { collectScripts, safeLocation } from './bundle-scripts.ts'
import {
  BundleError,
  encodeDiagnosticBundle,
  type BundleDocument,
  type PageFailureBundle,
  type RawBundle,
} from './page-bundle.ts'

export interface CaptureOptions {
  /** Reads the page: its documents, the addresses of its scripts, and what it had to leave out. */
  snapshot: () => unknown
  /** The platform's key, or the engine's. */
  platformKey: string
  pageScripts?: unknown
  /** Of an engine's window */
  monitor?: unknown
  signal?: AbortSignal
  fetch?: HttpFetch
}

const MAX_RUNNING = 2
const MAX_WAITING = 16

let running = 0
const waiting: (() => void)[] = []

/**
 * Keeps what a failed page looked like, for those who mend the client: documents and public scripts,
 * without secrets. Few captures run at a time in the whole host; any of them may fail, and then the
 * report goes out without it.
 */
export async function collectDiagnosticBundle(options: CaptureOptions): Promise<PageFailureBundle> {
  if (running < MAX_RUNNING) {
    running += 1
  } else {
    if (waiting.length === MAX_WAITING) throw new BundleError('BUNDLE_CAPTURE_QUEUE_FULL')
    // Whoever ends hands its place over, so the count stays.
    await new Promise<void>((resolve) => waiting.push(resolve))
  }
  try {
    options.signal?.throwIfAborted()
    return await collectBundle(options)
  } finally {
    const next = waiting.shift()
    if (next) next()
    else running -= 1
  }
}

const MAX_DOCUMENTS = 64
const MAX_DOCUMENT_BYTES = 32 * 1024 * 1024
const MAX_SCRIPTS = 512
const FETCH_TIMEOUT_MS = 120_000

async function collectBundle(options: CaptureOptions): Promise<PageFailureBundle> {
  const { platformKey, pageScripts, monitor, signal, fetch = httpFetch } = options
  const capturedAt = new Date().toISOString()
  const page = parseSnapshot(await readPage(options.snapshot))
  const { omissions } = page

  const documents: BundleDocument[] = []
  for (const document of page.documents.slice(0, MAX_DOCUMENTS)) {
    documents.push(await redactDocument(document))
  }
  if (page.documents.length > MAX_DOCUMENTS) omissions.push('document-count-limit')
  let heldBytes = documents.reduce((sum, { html }) => sum + html.bytes, 0)
  if (heldBytes > MAX_DOCUMENT_BYTES && documents.length > 1) {
    omissions.push('document-memory-budget')
  }
  while (heldBytes > MAX_DOCUMENT_BYTES && documents.length > 1) {
    heldBytes -= documents.pop()!.html.bytes
  }

  if (page.scripts.length > MAX_SCRIPTS) omissions.push('script-count-limit')
  const resources = await collectScripts(page.scripts.slice(0, MAX_SCRIPTS), {
    fetch,
    signal: deadline(FETCH_TIMEOUT_MS, signal),
    heldBytes,
  })
  const complete =
    documents.length > 0 &&
    !documents.some(({ truncated }) => truncated) &&
    omissions.length === 0 &&
    resources.every(({ status }) => status === 'captured')
  return encodeSmallest({
    schema: 2,
    capturedAt,
    platformKey,
    pageScripts,
    monitor,
    documents,
    resources,
    omissions,
    complete,
    redacted: true,
  })
}

interface Snapshot {
  documents: unknown[]
  scripts: string[]
  omissions: string[]
}

async function readPage(snapshot: CaptureOptions['snapshot']): Promise<unknown> {
  try {
    return await snapshot()
  } catch {
    return { unavailable: 'page-unavailable' }
  }
}

function parseSnapshot(page: unknown): Snapshot {
  const { schema, documents, scripts, omissions, unavailable } = membersOf(page)
  if (schema !== 1 || !Array.isArray(documents)) {
    const reason = isOmission(unavailable) ? unavailable : 'snapshot-unsupported'
    return { documents: [], scripts: [], omissions: [reason] }
  }
  return {
    documents,
    scripts: [...new Set(listOf(scripts).filter((address) => typeof address === 'string'))],
    omissions: listOf(omissions).filter(isOmission).slice(0, 32),
  }
}

function isOmission(value: unknown): value is string {
  return typeof value === 'string' && /^[a-z0-9-]{1,80}$/u.test(value)
}

async function redactDocument(document: unknown): Promise<BundleDocument> {
  const { frame, url, html, truncated } = membersOf(document)
  return {
    frame: isWhole(frame, 0) ? frame : 0,
    url: safeLocation(url),
    html: await redactBundleText(typeof html === 'string' ? html : ''),
    truncated: truncated === true,
  }
}

const SMALL_TEXT_CHARS = 2 * 1024 * 1024

/** In the small form if it fits, since that one travels in a single request. */
async function encodeSmallest(bundle: RawBundle): Promise<PageFailureBundle> {
  const { documents, resources } = bundle
  const texts = [...documents.map(({ html }) => html), ...resources.map(({ source }) => source)]
  const maybeSmall =
    documents.length <= 9 &&
    resources.length <= 32 &&
    texts.every((text) => !text || text.length <= SMALL_TEXT_CHARS)
  const small = maybeSmall ? await encodeWithin({ ...bundle, schema: 1 }) : undefined
  const encoded = small ?? (await encodeWithin(bundle))
  if (!encoded) throw new BundleError('BUNDLE_CAPTURE_MEMORY_BUDGET')
  return encoded
}

async function encodeWithin(bundle: RawBundle): Promise<PageFailureBundle | undefined> {
  try {
    return await encodeDiagnosticBundle(bundle)
  } catch (error) {
    if (error instanceof BundleError) return undefined
    throw error
  }
}
