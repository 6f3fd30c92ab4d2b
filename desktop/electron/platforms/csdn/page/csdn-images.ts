import { fieldText, isTextField, selectMarker } from '../../../page/editing.ts'
import { only } from '../../../page/elements.ts'
import { isMarker, markerPositions } from '../../../core/markers.ts'
import { isVisible } from '../../../page/visibility.ts'
import { BUTTONS, findPressable } from '../../kit/page/controls.ts'
import { answerUploadOffer, imageInputs } from '../../kit/page/images.ts'
import { SHOWN, wordsOf } from '../../kit/page/page-basics.ts'
import type { CsdnCommands } from '../csdn-commands.ts'
import { findEditor } from './csdn-fields.ts'

const MARKDOWN_IMAGE = /!\[[^\]]*\]\((https?:\/\/[^\s)]+)\)/gu

/** An image is known by its origin and path: the public page adds a watermark by a query. */
export function imageKeysOf(addresses: readonly string[]): string[] {
  return addresses
    .filter((address) => URL.canParse(address))
    .map((address) => new URL(address))
    .map(({ origin, pathname }) => origin + pathname)
}

export function imageKeysIn(markdown: string): string[] {
  return imageKeysOf([...markdown.matchAll(MARKDOWN_IMAGE)].map(([, address = '']) => address))
}

export function withoutImages(markdown: string): string {
  return markdown.replaceAll(MARKDOWN_IMAGE, '')
}

export function openImageEntry(
  request: CsdnCommands['image']['input'],
): CsdnCommands['image']['answer'] {
  const editor = findEditor()
  if (!editor) return { opened: false }
  if (request.openPicker) {
    const button = findImageButton()
    const entries = button ? [button] : []
    return answerUploadOffer(request, { inputs: imageInputs(document), entries })
  }
  if (!selectInSource(editor.body, request.marker)) {
    return { opened: false, reason: 'marker-selection' }
  }
  const input = only(imageInputs(document))
  // The image before may still be closing its dialog, which takes no other.
  if (isVisible(input?.closest('[role="dialog"]'), SHOWN)) return { opened: false }
  if (input) return { opened: true }
  const button = findImageButton()
  button?.click()
  return { opened: button !== undefined }
}

export function confirmImage({
  marker,
  expectedCount,
}: CsdnCommands['image-confirm']['input']): CsdnCommands['image-confirm']['answer'] {
  const editor = findEditor()
  if (!editor) return { confirmed: false }
  const source = fieldText(editor.body)
  const imageKeys = imageKeysIn(source)
  const isReplaced = markerPositions(source, marker).length === 0
  return { confirmed: isReplaced && imageKeys.length === expectedCount, imageKeys }
}

function selectInSource(body: HTMLElement, marker: string): boolean {
  const start = isMarker(marker) ? only(markerPositions(fieldText(body), marker)) : undefined
  if (start === undefined) return false
  if (!isTextField(body)) return selectMarker(body, marker) && getSelection()?.toString() === marker
  body.focus()
  body.setSelectionRange(start, start + marker.length)
  return true
}

function findImageButton(): HTMLElement | undefined {
  const isImageButton = (button: HTMLElement) =>
    ['图片', '上传图片'].includes((button.ariaLabel || button.title).trim()) ||
    wordsOf(button) === '图片'
  return only(findPressable(document, BUTTONS, SHOWN).filter(isImageButton))
}
