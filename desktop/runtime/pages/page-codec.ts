/** How bytes become text, which differs between Node and pages. */
export interface BytesAsText {
  encode: (bytes: Uint8Array) => string
  decode: (text: string) => Uint8Array
}

export interface Codec {
  /** Throws for what cannot leave its process, such as functions. */
  encode: (value: unknown) => string
  decode: (text: string) => unknown
}

/**
 * Carries values between host and page, which agree only on JSON, with all that structured cloning
 * keeps. Whatever JSON lacks becomes a list that begins with its kind. Also runs inside pages as
 * text, so it must not refer to anything outside of itself.
 */
export function createCodec(bytesAsText: BytesAsText): Codec {
  const uncloneable = (): never => {
    throw new Error('An object could not be cloned.')
  }

  const pack = (value: unknown): unknown => {
    if (value === null || typeof value === 'string' || typeof value === 'boolean') return value
    if (typeof value === 'number') {
      return Number.isFinite(value) && !Object.is(value, -0) ? value : ['number', String(value)]
    }
    if (value === undefined) return ['undefined']
    if (typeof value === 'bigint') return ['bigint', String(value)]
    if (typeof value !== 'object') return uncloneable()
    if (Array.isArray(value)) return ['array', ...value.map(pack)]
    if (ArrayBuffer.isView(value)) {
      const { buffer, byteOffset, byteLength } = value
      const bytes = new Uint8Array(buffer as ArrayBuffer, byteOffset, byteLength)
      // Node's own buffers arrive as plain byte arrays.
      const kind = 'readBigInt64LE' in value ? 'Uint8Array' : value.constructor.name
      return ['bytes', kind, bytesAsText.encode(bytes)]
    }
    const kind = Object.prototype.toString.call(value).slice(8, -1)
    if (kind === 'ArrayBuffer') {
      return ['bytes', kind, bytesAsText.encode(new Uint8Array(value as ArrayBuffer))]
    }
    if (kind === 'Date') return ['date', pack((value as Date).getTime())]
    if (kind === 'Map') return ['map', ...[...(value as Map<unknown, unknown>)].map(pack)]
    if (kind === 'Set') return ['set', ...[...(value as Set<unknown>)].map(pack)]
    if (kind === 'Error') {
      const { name, message, stack } = value as Error
      return ['error', name, message, stack]
    }
    if (kind !== 'Object') return uncloneable()
    return Object.fromEntries(Object.entries(value).map(([name, member]) => [name, pack(member)]))
  }

  const unpackBytes = (kind: string, text: string): unknown => {
    const bytes = bytesAsText.decode(text)
    const { buffer } = bytes
    if (kind === 'ArrayBuffer') return buffer
    const View = (globalThis as unknown as Record<string, Uint8ArrayConstructor>)[kind]!
    return new View(buffer as ArrayBuffer)
  }

  const unpack = (packed: unknown): unknown => {
    if (packed === null || typeof packed !== 'object') return packed
    if (!Array.isArray(packed)) {
      return Object.fromEntries(
        Object.entries(packed).map(([name, member]) => [name, unpack(member)]),
      )
    }
    const [kind, ...parts] = packed as [string, ...unknown[]]
    switch (kind) {
      case 'undefined':
        return undefined
      case 'number':
        return Number(parts[0])
      case 'bigint':
        return BigInt(parts[0] as string)
      case 'array':
        return parts.map(unpack)
      case 'bytes':
        return unpackBytes(parts[0] as string, parts[1] as string)
      case 'date':
        return new Date(unpack(parts[0]) as number)
      case 'map':
        return new Map(parts.map(unpack) as [unknown, unknown][])
      case 'set':
        return new Set(parts.map(unpack))
      case 'error':
        return Object.assign(new Error(parts[1] as string), { name: parts[0], stack: parts[2] })
      default:
        throw new Error(`Unknown kind of value: ${kind}`)
    }
  }

  return {
    encode: (value) => JSON.stringify(pack(value)),
    decode: (text) => unpack(JSON.parse(text)),
  }
}

/** The host's end of it. */
export const codec = createCodec({
  encode: (bytes) => Buffer.from(bytes.buffer, bytes.byteOffset, bytes.length).toString('base64'),
  // A copy, since small buffers are parts of a shared one.
  decode: (text) => new Uint8Array(Buffer.from(text, 'base64')),
})
