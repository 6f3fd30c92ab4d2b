/** The whole body of a reply, or a `RangeError` as soon as it proves larger than the limit. */
export async function readBody(response: Response, limitBytes: number): Promise<Buffer> {
  const parts: Uint8Array[] = []
  let length = 0
  for await (const part of response.body ?? []) {
    length += part.length
    // Leaving the loop cancels the stream, and with it the rest of the transfer.
    if (length > limitBytes) throw new RangeError(`the reply is larger than ${limitBytes} bytes`)
    parts.push(part)
  }
  return Buffer.concat(parts, length)
}

/** The JSON value of a reply, within the same limit. Throws for any other body. */
export async function readJson(response: Response, limitBytes: number): Promise<unknown> {
  return JSON.parse((await readBody(response, limitBytes)).toString())
}

/** Ends a reply whose body nobody reads, so that its connection is free again. */
export async function discardBody(response: Response): Promise<void> {
  await response.body?.cancel().catch(() => {})
}
