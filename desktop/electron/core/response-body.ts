import { createHash } from 'node:crypto'

/** Answers what was made of a body with this digest before, or nothing. */
export type Recall = (digest: string) => unknown

/** The whole body of a reply, or a `RangeError` as soon as it proves larger than the limit. */
export async function readBody(response: Response, limitBytes: number): Promise<Buffer> {
  return Buffer.concat(await readParts(response, limitBytes))
}

/**
 * The JSON value of a reply, within the same limit. Throws for any other body. One that is recalled is
 * neither decoded nor parsed, which would cost many times as much as its digest.
 */
export async function readJson(
  response: Response,
  limitBytes: number,
  recall?: Recall,
): Promise<unknown> {
  const parts = await readParts(response, limitBytes)
  return recall?.(digestOf(parts)) ?? JSON.parse(Buffer.concat(parts).toString())
}

/** Ends a reply whose body nobody reads, so that its connection is free again. */
export async function discardBody(response: Response): Promise<void> {
  await response.body?.cancel().catch(() => {})
}

async function readParts(response: Response, limitBytes: number): Promise<Uint8Array[]> {
  const parts: Uint8Array[] = []
  let length = 0
  for await (const part of response.body ?? []) {
    length += part.length
    // Leaving the loop cancels the stream, and with it the rest of the transfer.
    if (length > limitBytes) throw new RangeError(`the reply is larger than ${limitBytes} bytes`)
    parts.push(part)
  }
  return parts
}

function digestOf(parts: readonly Uint8Array[]): string {
  const hash = createHash('sha256')
  for (const part of parts) hash.update(part)
  return hash.digest('base64')
}
