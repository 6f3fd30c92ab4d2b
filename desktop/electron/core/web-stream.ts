import type { Readable } from 'node:stream'

/**
 * What a Node stream brings, as the body of a request or reply. Node's own `Readable.toWeb` throws,
 * where nobody can catch it, when its reader leaves before a piece that has arrived already.
 */
export function toWebStream(source: Readable): ReadableStream<Uint8Array> {
  const pieces = source[Symbol.asyncIterator]() as AsyncIterator<Uint8Array>
  source.on('error', () => {}) // who reads the stream hears of it
  return new ReadableStream({
    async pull(controller) {
      const { done, value } = await pieces.next()
      if (done) controller.close()
      else controller.enqueue(value)
    },
    cancel: () => void source.destroy(),
  })
}
