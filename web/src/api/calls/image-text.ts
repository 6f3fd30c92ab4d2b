/*
 * Starts image-text generations, reads them and the finished works, and asks for a draft of a
 * work.
 */
import type { ImageTextRequest } from '../../contracts/content/image-text-request.ts'
import {
  parseImageTextGeneration,
  parseImageTextWork,
  parseImageTextWorks,
} from '../../contracts/content/image-text.ts'
import { call, path, write } from '../call.ts'
import { unwrap } from '../replies.ts'

export const imageText = {
  // `readGeneration` runs inside `write`, so a reply it throws on is noted as a failed write.
  createImageTextGeneration: (request: ImageTextRequest, idempotencyKey: string) =>
    write('POST', '/image-text/generations', { body: request, idempotencyKey }, readGeneration),
  imageTextGeneration: (generationId: string) =>
    call('GET', path`/image-text/generations/${generationId}`).then(readGeneration),

  imageTextWorks: () => call('GET', '/image-text/works').then(parseImageTextWorks),
  imageTextWork: (workId: string) =>
    call('GET', path`/image-text/works/${workId}`).then(parseImageTextWork),
  createImageTextDraft: (workId: string) =>
    write('POST', path`/image-text/works/${workId}/xiaohongshu-draft`, { body: {} }),
}

/**
 * Both generation replies are unwrapped from `generation` before parsing; works are parsed as they
 * come.
 */
function readGeneration(reply: unknown) {
  return parseImageTextGeneration(unwrap(reply, 'generation'))
}
