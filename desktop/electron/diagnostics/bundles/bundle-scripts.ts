import { isWithinDomains, parseSecureAddress } from '../../core/outside-address.ts'
import type { HttpFetch } from '../../core/http.ts'
import { discardBody } from '../../core/response-body.ts'
import { STATIC_SCRIPT_DOMAINS } from '../../core/settings/outside-services.ts'
import { redactBundleText } from './bundle-redaction.ts'
import type { BundleScript } from './page-bundle.ts'

/** What one capture holds at a time, documents and scripts together. */
const CAPTURE_MEMORY_BYTES = 96 * 1024 * 1024

const FETCHES_AT_ONCE = 3

export interface ScriptCollection {
  fetch: HttpFetch
  /** Ends the fetches; what they have gathered by then counts. */
  signal: AbortSignal
  /** What the capture holds already. */
  heldBytes: number
}

/** Fetches a page's scripts anew, each as anybody would get it. They are listed as they come in. */
export async function collectScripts(
  addresses: readonly string[],
  collection: ScriptCollection,
): Promise<BundleScript[]> {
  const scripts: BundleScript[] = []
  const remaining = addresses.values()
  const shared = { ...collection }
  const work = async (): Promise<void> => {
    for (const address of remaining) scripts.push(await collectScript(address, shared))
  }
  await Promise.all(Array.from({ length: FETCHES_AT_ONCE }, work))
  return scripts
}

const VERSION_PARAMETERS = ['v', 'ver', 'version', 'hash', 't']

/** The address under which a platform gives a script to everybody, or null when there is none. */
export function diagnosticScriptUrl(value: unknown): string | null {
  const url = typeof value === 'string' ? parseSecureAddress(value) : undefined
  const isPublic =
    url && /\.m?js$/iu.test(url.pathname) && isWithinDomains(url.hostname, STATIC_SCRIPT_DOMAINS)
  if (!isPublic) return null
  const versions = [...url.searchParams].filter(([name]) =>
    VERSION_PARAMETERS.includes(name.toLowerCase()),
  )
  url.search = new URLSearchParams(versions).toString()
  if (url.search.length > 160) url.search = ''
  url.hash = ''
  return url.href
}

/** Where a page or a script lies, without what its address says of the reader. */
export function safeLocation(value: unknown): string {
  if (typeof value !== 'string' || !URL.canParse(value)) return ''
  const { protocol, origin, pathname } = new URL(value)
  return protocol === 'https:' || protocol === 'http:' ? origin + pathname.slice(0, 1000) : ''
}

async function collectScript(address: string, shared: ScriptCollection): Promise<BundleScript> {
  const url = diagnosticScriptUrl(address)
  if (!url) return { url: safeLocation(address), status: 'not-public-static-script' }
  try {
    const response = await shared.fetch(url, {
      headers: { Accept: 'application/javascript,text/javascript' },
      redirect: 'error',
      signal: shared.signal,
    })
    const refusal = unusable(response)
    if (refusal) {
      await discardBody(response)
      return { url, status: refusal }
    }
    const source = await redactBundleText(readText(response, shared))
    return { url, status: 'captured', source, sha256: source.sha256() }
  } catch (error) {
    if (error instanceof MemoryExhausted) {
      return { url, status: 'capture-memory-budget', observedBytes: error.observedBytes }
    }
    return { url, status: shared.signal.aborted ? 'time-limit' : 'fetch-failed' }
  }
}

function unusable({ ok, status, headers }: Response): string | undefined {
  if (!ok) return `http-${status}`
  const isScript = /javascript|ecmascript|text\/plain/iu.test(headers.get('content-type') ?? '')
  return isScript ? undefined : 'unexpected-content-type'
}

async function* readText({ body }: Response, shared: ScriptCollection): AsyncGenerator<string> {
  const decoder = new TextDecoder()
  let heldBytes = 0
  try {
    for await (const bytes of body ?? []) {
      if (shared.heldBytes + bytes.length > CAPTURE_MEMORY_BYTES) {
        throw new MemoryExhausted(heldBytes + bytes.length)
      }
      shared.heldBytes += bytes.length
      heldBytes += bytes.length
      yield decoder.decode(bytes, { stream: true })
    }
    yield decoder.decode()
  } catch (error) {
    // What has come of this script is let go.
    shared.heldBytes -= heldBytes
    throw error
  }
}

class MemoryExhausted extends Error {
  readonly observedBytes: number

  constructor(observedBytes: number) {
    super('the capture holds as much as it may')
    this.observedBytes = observedBytes
  }
}
