/** Turning a marker into the place of an image. The host deletes it with a real key in between. */
import { dispatchPaste, selectMarker } from '../../../page/editing.ts'
import { all } from '../../../page/elements.ts'
import { isMarker, markerPositions } from '../../../core/markers.ts'
import { canonicalText } from '../../../page/page-text.ts'
import { allVisible } from '../../../page/visibility.ts'
import { sameList } from '../../kit/lists.ts'
import { isEnabled } from '../../kit/page/controls.ts'
import { CONTENT_IMAGES } from '../../kit/page/images.ts'
import { wordsOf } from '../../kit/page/page-basics.ts'
import type {
  BodyPosition,
  EmptiedSlot,
  ImageOpening,
  MarkerSelection,
  ZhihuCommands,
} from '../zhihu-commands.ts'
import { findEditor } from './zhihu-fields.ts'
import { draftKey, imageKeysOf } from './zhihu-images.ts'

export function selectImageMarker({ marker }: { marker: string }): MarkerSelection {
  const body = findEditor()?.body
  return body && isMarker(marker) && selectMarker(body, marker)
    ? readSelection({ marker })
    : { selected: false }
}

export function readSelection({ marker }: { marker: string }): MarkerSelection {
  const body = findEditor()?.body
  if (!body || !isMarker(marker)) return { selected: false }
  const range = selectionIn(body)
  const content = { text: canonicalText(body.innerText), imageKeys: imageKeysOf(body) }
  if (range?.toString() !== marker) return { selected: false, ...content }
  return { selected: true, ...content, position: positionOf(range, body) }
}

/** Exactly the marker is gone, no image has moved, and the caret stands where the marker began. */
export function isSlotEmptied(slot: EmptiedSlot): boolean {
  const body = findEditor()?.body
  const caret = body && selectionIn(body)
  if (!body || !caret?.collapsed) return false
  const position = positionOf(caret, body)
  return (
    markerPositions(body.innerText, slot.marker).length === 0 &&
    canonicalText(body.innerText) === slot.expectedText &&
    sameList(imageKeysOf(body), slot.expectedImageKeys) &&
    position.text === slot.expectedPosition.text &&
    sameList(position.imageKeys, slot.expectedPosition.imageKeys)
  )
}

/** By the editor's layout the image button opens the system's file chooser or the media library. */
export function openImageEntry(input: ZhihuCommands['image-open']['input']): ImageOpening {
  const body = findEditor()?.body
  if (!body) return { inserted: false }
  const [button, another] = input.chooser ? imageButtons() : []
  if (another) return { inserted: false, reason: 'ambiguous-image-button' }
  if (!isSlotEmptied(input)) return { inserted: false, reason: 'marker-selection-changed' }
  if (button) {
    button.click()
    return { inserted: true, chooser: true }
  }
  const bytes = Uint8Array.from(atob(input.base64), (character) => character.charCodeAt(0))
  const clipboard = new DataTransfer()
  clipboard.items.add(
    new File([bytes], `article-image.${input.mime.split('/')[1]}`, { type: input.mime }),
  )
  return { inserted: dispatchPaste(body, clipboard), chooser: false }
}

function imageButtons(): HTMLElement[] {
  return allVisible(document, 'button,[role="button"]').filter((button) => {
    const names = [(button.ariaLabel || button.title).trim(), wordsOf(button)]
    return isEnabled(button) && names.includes('图片')
  })
}

function selectionIn(body: HTMLElement): Range | undefined {
  const selection = getSelection()
  if (document.activeElement !== body || selection?.rangeCount !== 1) return undefined
  const range = selection.getRangeAt(0)
  return body.contains(range.commonAncestorContainer) ? range : undefined
}

function positionOf(range: Range, body: HTMLElement): BodyPosition {
  const before = new Range()
  before.setStart(body, 0)
  before.setEnd(range.startContainer, range.startOffset)
  const images = all<HTMLImageElement>(body, CONTENT_IMAGES).filter((image) =>
    before.intersectsNode(image),
  )
  return { text: canonicalText(before.toString()), imageKeys: images.map(draftKey) }
}
