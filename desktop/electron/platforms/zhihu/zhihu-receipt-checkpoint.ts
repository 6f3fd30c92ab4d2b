import { isSha256, isUuid4 } from '#bridge/identifiers.ts'
import { filledText } from '../../publishing/checkpoints/checkpoint-fields.ts'
import {
  CheckpointFormat,
  signedAttempt,
  type CandidateFields,
} from '../../publishing/checkpoints/checkpoint-format.ts'
import type { LoadedContent } from '../../publishing/content/prepared-content.ts'
import { isZhihuReceiptUrl } from './zhihu-addresses.ts'

export interface ZhihuReceiptCandidate extends CandidateFields {
  text: string
}

export const ZHIHU_CHECKPOINTS = new CheckpointFormat<ZhihuReceiptCandidate, LoadedContent>({
  version: 4,
  platformKey: 'zhihu',
  name: 'Zhihu',
  fields: {
    nonce: isUuid4,
    url: (url) => typeof url === 'string' && isZhihuReceiptUrl(url),
    title: filledText(100),
    text: filledText(1_000_000),
    contentHash: isSha256,
  },
  describes: ({ title, text }, prepared) => title === prepared.title && text === prepared.text,
  signed: (record, { nonce, url, title, text, contentHash }) => {
    const { task } = record.claim
    const attempt = [...signedAttempt(record), task.title, task.declareAI, record.imagePolicy]
    return ['receipt/zhihu/4', ...attempt, nonce, url, title, text, contentHash]
  },
})
