/** Reads back each of the host's native steps at an image's marker. Nothing here changes the article. */
import { textNodesOf } from '../../../page/editing.ts'
import { scrollToCentre } from '../../../page/hit-test.ts'
import { isMarker, markerPlaces, markerPositions } from '../../../core/markers.ts'
import { canonicalText } from '../../../page/page-text.ts'
import { sameList } from '../../kit/lists.ts'
import type { AnswerTo, BodyPosition, ImageSlot, Layout } from '../toutiao-commands.ts'
import { focusBarrier, isPositive } from './toutiao-barrier.ts'
import { bodyText, imageSnapshot, positionOf } from './toutiao-body.ts'
import { boxAround, onWindowPixel } from './toutiao-edit-point.ts'
import { findEditor, hasFocus, rangeIn, selectedText } from './toutiao-fields.ts'

interface OfMarker {
  marker: string
}

interface MarkerPlace {
  body: HTMLElement
  paragraph: HTMLElement
  firstCharacter: Range
}

export function readCaret({ marker }: OfMarker): AnswerTo<'image-caret'> {
  return atMarker(marker, ({ body, paragraph }) => {
    const selection = getSelection()
    const collapsed = selection?.isCollapsed === true
    const range = editableRange(body)
    const obstacle = () => {
      if (!hasFocus(body)) return 'marker-click-focus'
      if (selection?.rangeCount !== 1 || !collapsed) return 'marker-click-range'
      return paragraph.contains(selection.anchorNode) ? focusBarrier(body) : 'marker-click-outside'
    }
    const reason = obstacle()
    const endsAtMarker = range !== undefined && paragraph.contains(range.endContainer)
    return {
      atMarker: reason === '',
      canCollapse: range !== undefined,
      canCollapseToMarker:
        endsAtMarker && !collapsed && getComputedStyle(paragraph).direction === 'ltr',
      collapsed,
      reason,
    }
  })
}

export function scrollToMarker({ marker }: OfMarker): AnswerTo<'image-scroll'> {
  return atMarker(marker, ({ paragraph }) => {
    scrollToCentre(paragraph)
    return { scrolled: true } as const
  })
}

export function markerTarget({
  marker,
  zoom,
  viewport,
}: OfMarker & Layout): AnswerTo<'image-target'> {
  return atMarker(marker, ({ body, paragraph, firstCharacter }) => {
    const barrier = focusBarrier(body)
    if (barrier) return { ready: false, reason: barrier }
    if (!viewport || !isPositive(zoom)) return { ready: false, reason: 'marker-layout' }
    const { left, top, width, height } = firstCharacter.getBoundingClientRect()
    const { x, y } = onWindowPixel({ x: left + width / 2, y: top + height / 2 }, zoom)
    if (![width, height, x, y, viewport.width - x, viewport.height - y].every(isPositive)) {
      return { ready: false, reason: 'marker-outside' }
    }
    const hit = document.elementFromPoint(x, y)
    if (!paragraph.contains(hit)) return { ready: false, reason: 'marker-obscured' }
    if (hit?.closest('[contenteditable="false"],button,a,input,textarea')) {
      return { ready: false, reason: 'marker-control' }
    }
    return { ready: true, hitTest: true, target: boxAround({ x, y }) } as const
  })
}

export function readMarkerStart({ marker }: OfMarker): AnswerTo<'image-start'> {
  return atMarker(marker, ({ body, firstCharacter }) => ({
    atStart: isCaretAt(body, positionOf(body, firstCharacter)),
  }))
}

export function readMarkerSelection({ marker }: OfMarker): AnswerTo<'image-selection'> {
  const body = findEditor()?.body
  if (!body || !isMarker(marker)) return refusal('marker-editor')
  // As it stands: a selection that takes the line break too would join two paragraphs.
  const range = hasFocus(body) && selectedText() === marker ? rangeIn(body) : undefined
  return {
    selected: range !== undefined,
    text: canonicalText(bodyText(body)),
    imageKeys: imageSnapshot(body).keys,
    ...(range && { position: positionOf(body, range) }),
  }
}

/** Whether only the marker has gone, and the caret stands where it began. */
export function isSlotEmptied(slot: Partial<ImageSlot>): boolean {
  const { marker, expectedText, expectedImageKeys, expectedPosition } = slot
  const body = findEditor()?.body
  if (!body || !marker || !expectedPosition) return false
  const text = bodyText(body)
  const { keys, loaded } = imageSnapshot(body)
  return (
    markerPositions(text, marker).length === 0 &&
    canonicalText(text) === expectedText &&
    loaded &&
    sameList(keys, expectedImageKeys) &&
    isCaretAt(body, expectedPosition)
  )
}

function atMarker<Result>(marker: string, answer: (place: MarkerPlace) => Result) {
  const body = findEditor()?.body
  if (!body || !isMarker(marker)) return refusal('marker-editor')
  const [found, another] = markerPlaces(textNodesOf(body), marker)
  if (!found || another) return refusal('marker-ambiguous')
  const { node, offset } = found
  const paragraph = node.parentElement?.closest('p')
  if (!paragraph || !body.contains(paragraph)) return refusal('marker-paragraph')
  if (paragraph.textContent !== marker) return refusal('marker-text')
  if (paragraph.querySelector('[contenteditable="false"],img,br')) return refusal('marker-rich')
  const firstCharacter = new Range()
  firstCharacter.setStart(node, offset)
  firstCharacter.setEnd(node, offset + 1)
  return answer({ body, paragraph, firstCharacter })
}

function refusal(reason: string) {
  return { selected: false, reason }
}

/** The selection on which a native key would act. */
function editableRange(body: HTMLElement): Range | undefined {
  return hasFocus(body) && !focusBarrier(body) ? rangeIn(body) : undefined
}

function isCaretAt(body: HTMLElement, wanted: BodyPosition): boolean {
  const range = editableRange(body)
  if (!range?.collapsed) return false
  const { text, imageKeys } = positionOf(body, range)
  return text === wanted.text && sameList(imageKeys, wanted.imageKeys)
}
