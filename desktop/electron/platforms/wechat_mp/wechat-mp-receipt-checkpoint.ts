import { isSha256, isUuid4 } from '#bridge/identifiers.ts'
import { isWellFormedText } from '#bridge/shapes.ts'
import { diagnosticPublicUrl } from '../../diagnostics/events/public-url.ts'
import { filledText } from '../../publishing/checkpoints/checkpoint-fields.ts'
import {
  CheckpointFormat,
  signedAttempt,
  type CandidateFields,
} from '../../publishing/checkpoints/checkpoint-format.ts'
import { MAX_IMAGES, type LoadedContent } from '../../publishing/content/prepared-content.ts'
import { areDistinct, sameList } from '../kit/lists.ts'
import { isWechatMpAssetKey } from './wechat-mp-addresses.ts'

const BINDING_LABEL = 'wechat-mp-receipt-v3'
const MARKER = /^(?:VYR配图[0-9a-f]{32}_\d{1,2}|\w+)$/u

interface WechatMpReceiptCandidate extends CandidateFields {
  text: string
  html: string
  markers: readonly string[]
  imageKeys: readonly string[]
}

export const WECHAT_MP_CHECKPOINTS = new CheckpointFormat<WechatMpReceiptCandidate, LoadedContent>({
  version: 3,
  platformKey: 'wechat_mp',
  name: 'WeChat',
  fields: {
    nonce: isUuid4,
    url: (url) => isWellFormedText(url, 2048) && diagnosticPublicUrl('wechat_mp', url) === url,
    title: filledText(64),
    text: (text) => isWellFormedText(text, 1_000_000),
    html: (html) => isWellFormedText(html, 6_000_000),
    markers: onePerImage((marker) => isWellFormedText(marker, 256) && MARKER.test(marker)),
    imageKeys: onePerImage((key) => isWellFormedText(key, 2048) && isWechatMpAssetKey(key)),
    contentHash: isSha256,
  },
  isConsistent: ({ markers, imageKeys }) =>
    markers.length === imageKeys.length && areDistinct(markers),
  describes({ title, text, html, markers }, prepared) {
    const preparedMarkers = prepared.images.map(({ marker }) => marker)
    const isSameText = title === prepared.title && text === prepared.text && html === prepared.html
    return isSameText && sameList(markers, preparedMarkers)
  },
  signed(record, { nonce, url, title, text, html, markers, imageKeys, contentHash }) {
    const { task } = record.claim
    const attempt = [...signedAttempt(record), task.title, task.declareAI, record.imagePolicy]
    const post = [nonce, url, title, text, html, markers, imageKeys, contentHash]
    return [BINDING_LABEL, ...attempt, ...post]
  },
})

function onePerImage(isEntry: (entry: unknown) => boolean): (list: unknown) => boolean {
  return (list) => Array.isArray(list) && list.length <= MAX_IMAGES && list.every(isEntry)
}
