/** The form as a permit freezes it, and what counts as a change of it. */
import { all } from '../../../../page/elements.ts'
import { shown } from '../../shared/page/shown.ts'
import type { CardImage, ExpectedNote, FinalCard } from '../final-form-contract.ts'
import { canPublish, fieldNeeds } from '../final-form-rules.ts'
import { Refused } from '../../shared/refused.ts'
import { hidesContent } from './caption.ts'
import { FORM, labelOf, LABELS } from './form-parts.ts'
import { scanFinalForm } from './form-scan.ts'

const UNUSABLE = '[disabled], [aria-disabled="true"], [aria-busy="true"]'
const GALLERY_CONTENT = `.flex-list, ${FORM.card}, img`
const IMAGE_ATTRIBUTES = ['src', 'srcset']
const HOST_ATTRIBUTES = [
  'is-publish',
  'submit-disabled',
  'submit-loading',
  'disabled',
  'aria-disabled',
  'aria-busy',
]

export interface FormSnapshot {
  root: Element
  host: Element
  gallery: Element
  /** Each must stay the very same node. */
  pinned: Element[]
  /** Nothing in them may be touched. */
  textRoots: Element[]
}

/** Nothing unless the form shows exactly this note and is ready to publish it. */
export function takeSnapshot(expected: ExpectedNote): FormSnapshot | undefined {
  const scan = tryScan()
  if (!scan) return undefined
  const { form, parts, cards } = scan
  const { root, host, media, extra, gallery, editor, description } = parts
  const [imageList, ...otherLists] = all(media, FORM.imageList)
  if (!imageList || otherLists.length > 0 || !isExpanded(imageList)) return undefined

  const numbers = cards.map(({ number }) => number)
  const holds =
    canPublish(form) &&
    !host.matches(UNUSABLE) &&
    [extra, imageList, ...numbers].every((node) => shown(node)) &&
    !hidesContent(editor) &&
    !Object.values(fieldNeeds(form, expected)).includes(true) &&
    form.cardCount === expected.cards.length &&
    form.cards.every((card, index) => showsImage(card, expected.cards[index]))
  if (!holds) return undefined

  const cardNodes = cards.flatMap(({ wrapper, container, image }) => [wrapper, container, image])
  const nodes = [...Object.values(parts), imageList, ...numbers, ...cardNodes]
  const pinned = nodes.filter((node) => node !== undefined)
  return { root, host, gallery, pinned, textRoots: [editor, description, ...numbers] }
}

export function hasSameNodes({ pinned }: FormSnapshot, fresh: FormSnapshot): boolean {
  return (
    pinned.length === fresh.pinned.length &&
    pinned.every((node, index) => node === fresh.pinned[index])
  )
}

/** Catches what a fresh snapshot can't: the page may have taken over an edit that was undone since. */
export function isChange(record: MutationRecord, snapshot: FormSnapshot): boolean {
  const { root, pinned, textRoots } = snapshot
  const { type, target, oldValue } = record
  if (type === 'attributes') return isAttributeChange(record, snapshot)
  const isInText = textRoots.some((textRoot) => textRoot.contains(target))
  if (type === 'characterData') return isInText && oldValue !== target.nodeValue

  const removes = [...record.removedNodes].some((gone) =>
    pinned.some((node) => gone.contains(node)),
  )
  const adds = (selector: string) =>
    [...record.addedNodes].some(
      (node) => node instanceof Element && (node.matches(selector) || node.querySelector(selector)),
    )
  return isInText || removes || adds(FORM.host) || (root.contains(target) && adds(GALLERY_CONTENT))
}

function isAttributeChange(record: MutationRecord, { host, gallery }: FormSnapshot): boolean {
  const element = record.target as Element
  const name = record.attributeName ?? ''
  if (record.oldValue === element.getAttribute(name)) return false
  if (element === host) return HOST_ATTRIBUTES.includes(name)
  return element.matches('img') && gallery.contains(element) && IMAGE_ATTRIBUTES.includes(name)
}

function tryScan() {
  try {
    return scanFinalForm({ inHidden: true })
  } catch (error) {
    if (error instanceof Refused) return undefined
    throw error
  }
}

function isExpanded(imageList: Element): boolean {
  const [button, second] = all(imageList, FORM.footerButton)
  return !button || (!second && shown(button) && labelOf(button) === LABELS.collapse)
}

function showsImage(card: FinalCard, expected: CardImage | undefined): boolean {
  return (
    card.uploadState === 'settled' &&
    card.complete &&
    !card.srcset &&
    card.src === expected?.src &&
    card.currentSrc === expected.currentSrc &&
    card.naturalWidth === expected.naturalWidth &&
    card.naturalHeight === expected.naturalHeight
  )
}
