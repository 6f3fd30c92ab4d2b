import { createHash } from 'node:crypto'
import { pipeline } from 'node:stream/promises'
import { createGzip } from 'node:zlib'
import {
  BUNDLE_ENCODED_LIMIT,
  BUNDLE_PART_CHARS,
  BUNDLE_RAW_LIMIT,
  LARGE_BUNDLE_ENCODED_LIMIT,
  LARGE_BUNDLE_RAW_LIMIT,
} from './bundle-limits.ts'
import { jsonPieces, type LongText } from './long-text.ts'

/** What a failed page looked like, without its secrets. */
export interface RawBundle {
  schema: 1 | 2
  capturedAt: string
  /** The platform's key, or the engine's. */
  platformKey: string
  pageScripts?: unknown
  /** Of an engine's window */
  monitor?: unknown
  documents: BundleDocument[]
  resources: BundleScript[]
  /** What is missing, in codes. */
  omissions: string[]
  complete: boolean
  redacted: true
}

export interface BundleDocument {
  frame: number
  url: string
  html: LongText
  truncated: boolean
}

export interface BundleScript {
  url: string
  /** "captured", or why there is no source. */
  status: string
  source?: LongText
  sha256?: string
  observedBytes?: number
}

/** A raw bundle, packed. */
export interface PageFailureBundle {
  schema: 1 | 2
  encoding: 'gzip-base64'
  /** Of the JSON text before it was packed, like its length. */
  sha256: string
  rawBytes: number
  /**
   * The packed text, cut into parts of BUNDLE_PART_CHARS. A large one is never joined, since that
   * would hold up the host.
   */
  data: readonly string[]
}

/** Packs a bundle piece by piece while the host goes on working. */
export async function encodeDiagnosticBundle(bundle: RawBundle): Promise<PageFailureBundle> {
  const schema = bundle.schema === 2 ? 2 : 1
  const rawLimit = schema === 2 ? LARGE_BUNDLE_RAW_LIMIT : BUNDLE_RAW_LIMIT
  const encodedLimit = schema === 2 ? LARGE_BUNDLE_ENCODED_LIMIT : BUNDLE_ENCODED_LIMIT
  const hash = createHash('sha256')
  let rawBytes = 0
  const data: string[] = []
  let encodedChars = 0

  await pipeline(
    function* measured() {
      for (const piece of jsonPieces(bundle)) {
        const bytes = Buffer.from(piece)
        rawBytes += bytes.length
        if (rawBytes > rawLimit) throw new BundleError('BUNDLE_TOO_LARGE')
        hash.update(bytes)
        yield bytes
      }
    },
    createGzip(),
    base64Parts,
    async (parts: AsyncIterable<string>) => {
      for await (const part of parts) {
        encodedChars += part.length
        if (encodedChars > encodedLimit) throw new BundleError('BUNDLE_TOO_LARGE')
        data.push(part)
      }
    },
  )
  return { schema, encoding: 'gzip-base64', sha256: hash.digest('hex'), rawBytes, data }
}

/** A bundle that doesn't come about. The report it belongs to goes out without it. */
export class BundleError extends Error {
  readonly code: string

  constructor(
    code: 'BUNDLE_TOO_LARGE' | 'BUNDLE_CAPTURE_QUEUE_FULL' | 'BUNDLE_CAPTURE_MEMORY_BUDGET',
  ) {
    super(code)
    this.code = code
  }
}

const PART_BYTES = (BUNDLE_PART_CHARS / 4) * 3

async function* base64Parts(packed: AsyncIterable<Buffer>): AsyncGenerator<string> {
  let gathered: Buffer[] = []
  let length = 0
  for await (const bytes of packed) {
    gathered.push(bytes)
    length += bytes.length
    if (length < PART_BYTES) continue
    const whole = Buffer.concat(gathered)
    yield whole.toString('base64', 0, PART_BYTES)
    gathered = [whole.subarray(PART_BYTES)]
    length -= PART_BYTES
  }
  if (length > 0) yield Buffer.concat(gathered).toString('base64')
}
