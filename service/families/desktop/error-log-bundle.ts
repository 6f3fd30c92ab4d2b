import { isSha256 } from '#bridge/identifiers.ts'
import { isRecord, isText, isWhole } from '#bridge/shapes.ts'
import { fromBase64, gunzip, sha256Hex, type Bytes } from '../../support/bytes.ts'
import { Refusal } from '../../http.ts'

export interface StoredBundle {
  /** Gzip in base64, as it was sent. */
  data: string
  sha256: string
  /** Whether the client could capture everything that the page consisted of. */
  complete: boolean
}

/**
 * One page diagnostic on its way here: whole in one request, or in numbered parts. The client asks
 * which part comes next, so a broken upload goes on where it stopped.
 */
export class BundleUpload {
  readonly sha256: string
  stored: StoredBundle | undefined
  private readonly rawBytes: number
  private readonly partCount: number
  private readonly parts: string[] = []

  constructor({ schema, encoding, sha256, rawBytes, partCount }: Record<string, unknown>) {
    const count = schema === 1 ? 1 : partCount
    if (encoding !== 'gzip-base64' || !isSha256(sha256) || !isWhole(rawBytes, 1)) throw invalid()
    if (!isWhole(count, 1, 352)) throw invalid()
    this.sha256 = sha256
    this.rawBytes = rawBytes
    this.partCount = count
  }

  /** Takes one request of the upload and answers where it stands. */
  async receive(body: Record<string, unknown>) {
    const { schema, action, index, data, partSha256 } = body
    if (schema === 1) {
      if (typeof data !== 'string') throw invalid()
      this.parts[0] = data
      await this.finish()
    } else if (action === 'part') {
      if (!isText(data, 1, 524_288) || (await sha256Hex(data)) !== partSha256) throw invalid()
      if (!isWhole(index, 0, this.parts.length)) throw new Refusal(409, '诊断包分段顺序不符')
      this.parts[index] = data
    } else if (action === 'commit') {
      if (this.parts.length < this.partCount) throw new Refusal(409, '诊断包尚未传完')
      await this.finish()
    } else if (action !== 'status') {
      throw invalid()
    }
    return {
      sourceSha256: this.sha256,
      nextPart: this.stored ? this.partCount : this.parts.length,
      uploaded: this.stored !== undefined,
      sha256: this.stored?.sha256,
    }
  }

  /** Keeps the bundle, if it is the one that was announced. */
  private async finish(): Promise<void> {
    const data = this.parts.join('')
    const { packed, raw, content } = await unpack(data)
    if (raw.length !== this.rawBytes || (await sha256Hex(raw)) !== this.sha256) throw invalid()
    const complete = isRecord(content) && content.complete === true
    this.stored = { data, complete, sha256: await sha256Hex(packed) }
  }
}

async function unpack(data: string): Promise<{ packed: Bytes; raw: Bytes; content: unknown }> {
  try {
    const packed = fromBase64(data)
    const raw = await gunzip(packed)
    return { packed, raw, content: JSON.parse(new TextDecoder().decode(raw)) }
  } catch {
    throw invalid()
  }
}

function invalid(): Refusal {
  return new Refusal(422, '诊断包内容无效')
}
