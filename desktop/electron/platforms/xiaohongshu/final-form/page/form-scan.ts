/** One walk through the whole final form. The reader answers its record; the guard also pins its nodes. */
import { isWellFormedText } from '#bridge/shapes.ts'
import { all } from '../../../../page/elements.ts'
import { allShown, shown, type ShownRule } from '../../shared/page/shown.ts'
import { must, mustBeOne } from '../../shared/refused.ts'
import {
  FINAL_LIMITS,
  GRANTS_NOTHING,
  type FinalCard,
  type HostFlags,
  type XiaohongshuFinalForm,
} from '../final-form-contract.ts'
import { isNaturalSize } from '../final-form-rules.ts'
import { captionText, requireTopics } from './caption.ts'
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

interface ScannedCard {
  wrapper: Element
  container: Element
  number: Element
  image: HTMLImageElement | undefined
  record: FinalCard
}

/** Refuses with the reason of the first part that can't be read. */
export function scanFinalForm(rule: ShownRule) {
  const root = mustBeOne(all(document, FORM.root), 'final-form-missing', 'final-form-ambiguous')
  must(shown(root, rule), 'final-form-hidden')
  must(root.querySelectorAll('*').length <= FINAL_LIMITS.elements, 'card-limit')
  const media = mustBeOne(all(root, FORM.media), 'final-form-structure')
  const base = mustBeOne(all(root, FORM.base), 'final-form-structure')
  must(shown(media, rule) && shown(base, rule), 'final-form-hidden')
  const { gallery, cards } = scanGallery(media, rule)

  const title = requireTitle(base)
  must(shown(title, rule) && !title.disabled && !title.readOnly, 'title-ambiguous')
  const editor = requireCaption(base)
  must(shown(editor, rule), 'caption-ambiguous')
  const topics = requireTopics(editor)
  const caption = captionText(editor)
  must(isWellFormedText(title.value, FINAL_LIMITS.title), 'field-limit')
  must(isWellFormedText(caption, FINAL_LIMITS.caption), 'field-limit')

  const extra = mustBeOne(all(root, FORM.extra), 'ai-ambiguous')
  const { ai, ...declaration } = scanDeclaration(extra, rule)
  const host = mustBeOne(all(document, FORM.host), 'publish-host-ambiguous')
  must(root.contains(host) && shown(host, rule), 'publish-host-ambiguous')

  const form: XiaohongshuFinalForm = {
    version: 1,
    ready: true,
    complete: true,
    cardCount: cards.length,
    cards: cards.map(({ record }) => record),
    title: title.value,
    caption,
    topics,
    ai,
    host: hostFlags(host),
    ...GRANTS_NOTHING,
  }
  const parts = { root, host, media, base, extra, gallery, title, editor, ...declaration }
  return { form, parts, cards }
}

function scanGallery(media: Element, rule: ShownRule) {
  const galleries = all(media, `${FORM.imageList} ${FORM.gallery}`)
  const gallery = mustBeOne(galleries, 'gallery-missing', 'gallery-ambiguous')
  must(shown(gallery, rule), 'final-form-hidden')
  must(!isClipped(gallery), 'gallery-clipped')
  const containers = all(gallery, FORM.card)
  must(containers.length > 0, 'cards-pending')
  must(containers.length <= FINAL_LIMITS.cards, 'card-limit')
  must(all(media, FORM.card).length === containers.length, 'card-structure')

  const cards = containers.map((container, index) => scanCard(gallery, container, index, rule))
  must(all(gallery, `:scope > ${FORM.wrapper}`).length === cards.length, 'card-structure')
  must(all(gallery, 'img').length === cards.filter(({ image }) => image).length, 'card-structure')
  return { gallery, cards }
}

function scanCard(
  gallery: Element,
  container: Element,
  index: number,
  rule: ShownRule,
): ScannedCard {
  const wrapper = container.closest(FORM.wrapper)
  must(wrapper?.parentElement === gallery, 'card-structure')
  must(all(wrapper, FORM.card).length === 1, 'card-structure')
  must(shown(container, rule) && shown(wrapper, rule), 'card-hidden')
  const number = requireNumber(container, index + 1)
  const image = findCardImage(container, 'image-structure')
  must(!image || shown(image, rule), 'card-hidden')

  const { src = '', currentSrc = '', naturalWidth = 0, naturalHeight = 0 } = image ?? {}
  const srcset = image?.getAttribute('srcset') ?? ''
  const isAddress = (text: string) => isWellFormedText(text, FINAL_LIMITS.address)
  must([src, currentSrc, srcset].every(isAddress), 'image-observation')
  must([naturalWidth, naturalHeight].every(isNaturalSize), 'image-observation')
  const record: FinalCard = {
    index,
    number: index + 1,
    uploadState: uploadStateOf(container),
    src,
    currentSrc,
    srcset: srcset.trim() !== '',
    complete: image?.complete ?? false,
    naturalWidth,
    naturalHeight,
  }
  return { wrapper, container, number, image, record }
}

/** A failed card may show its number once more, on the mask. */
function requireNumber(container: Element, position: number): Element {
  const numbers = all(container, FORM.cardNumber)
  const unmasked = numbers.filter((number) => !number.closest(FORM.failureMask))
  const agree = numbers.every((number) => labelOf(number) === String(position))
  must(agree, 'card-order')
  return mustBeOne(numbers.length === 2 ? unmasked : numbers, 'card-order')
}

function scanDeclaration(extra: Element, rule: ShownRule) {
  const select = mustBeOne(all(extra, FORM.declaration), 'ai-ambiguous')
  must(shown(select, rule), 'ai-structure')
  const description = mustBeOne(all(select, FORM.description), 'ai-structure')
  const selected = labelOf(description) === LABELS.declared
  must(!selected || shown(description, rule), 'ai-structure')
  const placeholder = selected ? undefined : requirePlaceholder(select, description, rule)
  const menus = allShown(document, FORM.declarationMenu, rule)
  must(menus.length <= 1, 'ai-ambiguous')
  return { select, description, placeholder, ai: { selected, menuOpen: menus.length === 1 } }
}

/** Any other declaration than ours is no "none". */
function requirePlaceholder(select: Element, description: Element, rule: ShownRule): Element {
  must(description.textContent === '' && description.childElementCount === 0, 'ai-structure')
  const placeholder = mustBeOne(allShown(select, FORM.placeholder, rule), 'ai-structure')
  must(labelOf(placeholder) === LABELS.undeclared, 'ai-structure')
  must(description.nextElementSibling === placeholder, 'ai-structure')
  return placeholder
}

function hostFlags(host: Element): HostFlags {
  const flag = (name: string) => {
    const value = host.getAttribute(name)
    return value === 'true' || value === 'false' ? value === 'true' : null
  }
  return {
    isPublish: flag('is-publish'),
    isSaveDraft: flag('is-save-draft'),
    submitDisabled: flag('submit-disabled'),
    submitLoading: flag('submit-loading'),
    saveDisabled: flag('save-disabled'),
  }
}
