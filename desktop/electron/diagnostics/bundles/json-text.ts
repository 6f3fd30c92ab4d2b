import { setImmediate } from 'node:timers/promises'
import { jsonPieces } from './long-text.ts'

/** JSON of values that may hold megabytes, written while the host goes on working. */

export async function jsonText(value: unknown): Promise<string> {
  const pieces: string[] = []
  for await (const piece of unhurried(jsonPieces(value))) pieces.push(piece)
  return pieces.join('')
}

/** The same as the body of a request. */
export async function jsonBody(value: unknown): Promise<Uint8Array[]> {
  const pieces: Uint8Array[] = []
  for await (const piece of unhurried(jsonPieces(value))) pieces.push(Buffer.from(piece))
  return pieces
}

async function* unhurried<T>(pieces: Iterable<T>): AsyncGenerator<T> {
  for (const piece of pieces) {
    yield piece
    await setImmediate()
  }
}
