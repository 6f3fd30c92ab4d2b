/**
 * Where an image belongs, and the proof that it got there. The platform may store one file twice
 * under one address, so the slot and the text around it name the image, never its key alone.
 */
import { all, only } from '../../../page/elements.ts'
import { markerPlaces, markerPositions } from '../../../core/markers.ts'
import { canonicalText } from '../../../page/page-text.ts'
import { sameList } from '../../kit/lists.ts'
import { isUploaded } from '../../kit/page/images.ts'
import { refusal } from '../../kit/page/page-basics.ts'
import { imageRows, isText, semanticTokens, textOfTokens } from './sohu-content.ts'

const MAX_MARKER_LENGTH = 256

/** Texts are in the form for comparing. */
interface Surroundings {
  beforeText: string
  prefix: string
  suffix: string
  /** How many images stand before the marker. */
  imageIndex: number
}

export interface ImageAttempt extends Surroundings {
  marker: string
  beforeKeys: string[]
  confirmed: boolean
  settledKey?: string
}

type Insertion = { ready: true; key: string; hasMarker: boolean } | { ready: false; reason: string }

/** Only of a marker that stands exactly once, and in one piece. */
export function markerSnapshot(body: HTMLElement, marker: string) {
  if (!canonicalText(marker) || marker.length > MAX_MARKER_LENGTH) return undefined
  const tokens = semanticTokens(body)
  const place = only(markerPlaces(tokens.filter(isText), marker))
  if (!place) return undefined
  const { node, offset } = place
  const earlier = tokens.slice(0, tokens.indexOf(node))
  const later = tokens.slice(earlier.length + 1)
  const prefix = canonicalText(textOfTokens(earlier) + node.data.slice(0, offset))
  const suffix = canonicalText(node.data.slice(offset + marker.length) + textOfTokens(later))
  if ([prefix, suffix].some((text) => markerPositions(text, marker).length > 0)) return undefined
  const surroundings: Surroundings = {
    beforeText: canonicalText(textOfTokens(tokens)),
    prefix,
    suffix,
    imageIndex: earlier.filter((token) => !isText(token)).length,
  }
  return { node, offset, surroundings }
}

export function selectMarker(body: HTMLElement, marker: string): boolean {
  const snapshot = markerSnapshot(body, marker)
  if (!snapshot) return false
  const { node, offset } = snapshot
  body.focus()
  body.ownerDocument.getSelection()?.setBaseAndExtent(node, offset, node, offset + marker.length)
  return true
}

export function inspectImageInsertion(body: HTMLElement, attempt: ImageAttempt): Insertion {
  const { marker, beforeKeys, beforeText, prefix, suffix, imageIndex, settledKey } = attempt
  const rows = imageRows(body)
  if (rows.length !== beforeKeys.length + 1 || !rows.every(isUploaded))
    return refusal('image-not-ready')
  const keys = rows.map((row) => row.key)
  const [key = ''] = keys.splice(imageIndex, 1)
  if (!sameList(keys, beforeKeys)) return refusal('image-sequence-changed')
  if (settledKey && key !== settledKey) return refusal('image-position-changed')

  const tokens = semanticTokens(body)
  const image = all<HTMLImageElement>(body, 'img')[imageIndex]
  const position = image ? tokens.indexOf(image) : -1
  if (position < 0) return refusal('image-not-visible')
  const text = canonicalText(textOfTokens(tokens))
  const hasMarker = text === beforeText
  if (!hasMarker && text !== prefix + suffix) return refusal('article-changed')
  const textBefore = canonicalText(textOfTokens(tokens.slice(0, position)))
  const isBehindMarker = hasMarker && textBefore === prefix + canonicalText(marker)
  if (textBefore !== prefix && !isBehindMarker) return refusal('image-not-at-marker')
  if (hasMarker && !markerSnapshot(body, marker)) return refusal('ambiguous-marker')
  return { ready: true, key, hasMarker }
}
