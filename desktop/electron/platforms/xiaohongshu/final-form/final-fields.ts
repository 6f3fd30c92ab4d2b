import { isWellFormedText } from '#bridge/shapes.ts'
import {
  findElements,
  parseHtml,
  preformattedText,
} from '../../../publishing/content/inert-html.ts'
import { publishFail } from '../../../publishing/publishing-error.ts'
import { frozen } from '../shared/plain-data.ts'
import { splitTopics } from '../shared/topic-tokens.ts'
import { FINAL_LIMITS, type FinalFields } from './final-form-contract.ts'

const MAX_SCANNED_LENGTH = 10_000
const CLOSING_MARKS = /[，。！？；：、,.!?;:…）)】\]}>》〉”"’']+$/u

type CaptionTopics = Pick<FinalFields, 'caption' | 'topics'>

const NO_CAPTION: CaptionTopics = frozen({ caption: '', topics: [] })

/**
 * What goes into the final form. It depends on its arguments alone: the receipt's checkpoint derives
 * the fields again and must get the same.
 */
export function deriveXiaohongshuFinalFields(
  prepared: { title?: unknown; html?: unknown; images?: readonly { marker: string }[] },
  declareAI: unknown,
): FinalFields {
  const { title, html, images = [] } = prepared
  if (typeof title !== 'string' || typeof html !== 'string' || typeof declareAI !== 'boolean') {
    publishFail('XHS_CONTENT_INVALID', '小红书成稿字段没有有效来源，未继续生成图片')
  }
  const markers = new Set(images.map(({ marker }) => marker))
  const paragraph = findElements(parseHtml(html), 'p')
    .map((element) => preformattedText(element).trim())
    .find((text) => text !== '' && !markers.has(text))
  // A caption is a whole paragraph or nothing: a cut one could say something else.
  const source = isWellFormedText(paragraph, FINAL_LIMITS.typedCaption) ? paragraph : ''
  return frozen({ title, ...parseXiaohongshuCaptionTopics(source), declareAI })
}

/** Takes the "#" tokens out of a text. One that can't be a topic stays as it was written. */
export function parseXiaohongshuCaptionTopics(text: unknown = ''): CaptionTopics {
  if (!isWellFormedText(text, MAX_SCANNED_LENGTH)) return NO_CAPTION
  const { caption, topics } = splitTopics(text, CLOSING_MARKS)
  return caption.length > FINAL_LIMITS.typedCaption ? NO_CAPTION : frozen({ caption, topics })
}
