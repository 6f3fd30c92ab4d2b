import { isSha256, isUuid4 } from '#bridge/identifiers.ts'
import { isWellFormedText } from '#bridge/shapes.ts'
import { parseSecureAddress } from '../../core/outside-address.ts'
import { filledText } from '../../publishing/checkpoints/checkpoint-fields.ts'
import {
  CheckpointFormat,
  signedAttempt,
  type CandidateFields,
} from '../../publishing/checkpoints/checkpoint-format.ts'
import type { LoadedContent } from '../../publishing/content/prepared-content.ts'
import { publicBilibiliUrl } from './bilibili-addresses.ts'

interface BilibiliReceiptCandidate extends CandidateFields {
  text: string
  imageKeys: readonly string[]
}

export const BILIBILI_CHECKPOINTS = new CheckpointFormat<BilibiliReceiptCandidate, LoadedContent>({
  version: 1,
  platformKey: 'bilibili',
  name: 'Bilibili',
  fields: {
    nonce: isUuid4,
    url: (url) => typeof url === 'string' && publicBilibiliUrl(url) === url,
    title: filledText(80),
    text: (text) => isWellFormedText(text, 1_000_000),
    imageKeys: (keys) => Array.isArray(keys) && keys.length <= 32 && keys.every(isImageKey),
    contentHash: isSha256,
  },
  describes: ({ title, text, imageKeys }, prepared) =>
    title === prepared.title &&
    text === prepared.text &&
    imageKeys.length === prepared.images.length,
  signed: (record, { nonce, url, title, text, imageKeys, contentHash }) => {
    const attempt = [...signedAttempt(record), record.claim.task.declareAI, record.imagePolicy]
    return [...attempt, nonce, url, title, text, imageKeys, contentHash]
  },
})

function isImageKey(key: unknown): boolean {
  const url = isWellFormedText(key, 2048) ? parseSecureAddress(key) : undefined
  return url !== undefined && key === `https://${url.hostname}${url.pathname}`
}
