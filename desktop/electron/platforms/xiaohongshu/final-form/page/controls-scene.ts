/** The controls of a form that may still be in the making, with its gallery collapsed. */
import { isWellFormedText } from '#bridge/shapes.ts'
import { all } from '../../../../page/elements.ts'
import { shown } from '../../shared/page/shown.ts'
import { must, mustBeOne } from '../../shared/refused.ts'
import { FINAL_LIMITS, type ControlsInput, type ControlsState } from '../final-form-contract.ts'
import { isNaturalSize, sameText, sameTopics } from '../final-form-rules.ts'
import { captionText, hidesContent, requireTopics } from './caption.ts'
import {
  findCardImage,
  FORM,
  isClipped,
  labelOf,
  LABELS,
  requireCaption,
  requireTitle,
  uploadStateOf,
} from './form-parts.ts'

export type Scene = ReturnType<typeof findParts>

/** Once a scene is pinned, no node that was made anew passes for it. */
export function requireScene(pinned: Scene | undefined): Scene {
  const missing = pinned ? 'final-root-changed' : 'final-form-pending'
  const scene = findParts(mustBeOne(all(document, FORM.root), missing, 'final-root-ambiguous'))
  const nodes = Object.values(scene)
  const isPinned = Object.values(pinned ?? scene).every((node, index) => node === nodes[index])
  must(isPinned, 'final-root-changed')
  const areShown = nodes.every((node) => shown(node))
  must(areShown, 'final-controls-hidden')
  return scene
}

/** `isSuggestion`: whatever the title holds was put there by the platform. */
export function readControls(scene: Scene, expected: ControlsInput, isSuggestion: boolean) {
  const { title, editor } = scene
  const counts = countCards(scene)
  const expandButton = findExpandButton(scene)
  must(isWellFormedText(title.value, FINAL_LIMITS.title), 'field-limit')
  must(isWellFormedText(editor.innerText, FINAL_LIMITS.caption), 'field-limit')
  must(editor.textContent.length <= FINAL_LIMITS.caption, 'field-limit')
  const topics = requireTopics(editor)
  must(!hidesContent(editor), 'caption-structure')

  const titleFocused = document.activeElement === title
  const titleReplaceable = isSuggestion && title.value !== ''
  const isAllSelected = title.selectionStart === 0 && title.selectionEnd === title.value.length
  const captionEmpty = topics.length === 0 && editor.textContent === ''
  const topicsMatch = sameTopics(topics, expected.topics ?? [])
  const bodyMatches =
    expected.caption !== undefined &&
    sameText(captionEmpty ? '' : captionText(editor), expected.caption)
  const state: ControlsState = {
    ready: true,
    reason: 'controls-ready',
    titleMatches: sameText(title.value, expected.title ?? ''),
    titleEmpty: title.value === '',
    titleReplaceable,
    titleSelected: titleReplaceable && titleFocused && isAllSelected,
    captionConfigured: expected.caption !== undefined,
    captionMatches: topicsMatch && bodyMatches,
    captionEmpty,
    titleFocused,
    captionFocused: document.activeElement === editor,
    topicsMatch,
    expanded: !expandButton,
    ...counts,
    allowPublish: false,
  }
  return { state, expandButton }
}

function findParts(root: HTMLElement) {
  must(root.querySelectorAll('*').length <= FINAL_LIMITS.elements, 'controls-limit')
  const media = mustBeOne(all(root, FORM.media), 'final-structure')
  const base = mustBeOne(all(root, FORM.base), 'final-structure')
  const imageList = mustBeOne(all(media, FORM.imageList), 'gallery-ambiguous')
  const gallery = mustBeOne(all(imageList, FORM.gallery), 'gallery-ambiguous')
  return {
    root,
    media,
    base,
    imageList,
    gallery,
    title: requireTitle(base),
    editor: requireCaption(base),
  }
}

function countCards({ media, gallery }: Scene) {
  const cards = all(gallery, FORM.card)
  must(cards.length > 0 && cards.length <= FINAL_LIMITS.cards, 'cards-unconfirmed')
  must(cards.length === all(media, FORM.card).length, 'cards-unconfirmed')
  const counts = { cardCount: cards.length, pendingCount: 0, failedCount: 0, decodedCount: 0 }
  for (const card of cards) {
    must(shown(card), 'cards-unconfirmed')
    const image = findCardImage(card, 'cards-unconfirmed')
    const sides = image ? [image.naturalWidth, image.naturalHeight] : []
    must(sides.every(isNaturalSize), 'cards-unconfirmed')
    const state = uploadStateOf(card)
    if (state === 'pending') counts.pendingCount += 1
    if (state === 'failed') counts.failedCount += 1
    if (image?.complete && !sides.includes(0)) counts.decodedCount += 1
  }
  return counts
}

/** Nothing for a gallery that shows all its cards. */
function findExpandButton({ imageList, gallery }: Scene): HTMLElement | undefined {
  must(gallery.clientHeight >= 0 && gallery.scrollHeight >= 0, 'gallery-unconfirmed')
  const footers = all(imageList, FORM.footer)
  const buttons = all(imageList, FORM.footerButton)
  must(footers.length <= 1 && buttons.length === footers.length, 'gallery-expand-ambiguous')
  const [button] = buttons
  must(!button || shown(button), 'gallery-expand-unconfirmed')
  const label = button ? labelOf(button) : LABELS.collapse
  if (label === LABELS.expand) return button
  must(label === LABELS.collapse && !isClipped(gallery), 'gallery-expand-unconfirmed')
  return undefined
}
