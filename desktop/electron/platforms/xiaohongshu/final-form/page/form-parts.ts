/** How the platform builds its final form. The controls, the reader and the guard all look here. */
import { EDITABLE } from '../../../../page/editing.ts'
import { all } from '../../../../page/elements.ts'
import { must, mustBeOne } from '../../shared/refused.ts'
import type { FinalCard } from '../final-form-contract.ts'

const TITLE_PLACEHOLDER = '填写标题会有更多赞哦'
const PENDING = '.mask.uploading, .processing-container, .hover-mask.prerender'

export const FORM = {
  root: '#creator-publish-dom .publish-page-container .publish-page',
  media: '.publish-page-content-media',
  base: '.publish-page-content-base',
  extra: '.publish-page-content-content-extra',
  imageList: '.img-list',
  gallery: '.img-upload-area .img-preview-area .flex-list',
  wrapper: '.pr',
  card: '.img-container',
  cardNumber: '.img-idx',
  cardImage: '.format-img img',
  failureMask: '.mask.failed',
  footer: '.img-list-footer',
  footerButton: '.img-list-footer .footer-btn',
  title: `:is(input, textarea)[placeholder="${TITLE_PLACEHOLDER}"]`,
  caption: `.tiptap.ProseMirror${EDITABLE}`,
  declaration: '.declaration-wrapper.d-select-wrapper',
  description: '.d-select-description',
  placeholder: '.d-select-placeholder',
  declarationMenu: '.declaration-drop-down',
  host: 'xhs-publish-btn',
} as const

export const LABELS = {
  expand: '展开所有图片',
  collapse: '收起图片',
  declared: '笔记含AI合成内容',
  undeclared: '添加内容类型声明',
} as const

export type TitleField = HTMLInputElement | HTMLTextAreaElement

export function labelOf(node: Node): string {
  return (node.textContent ?? '').trim().normalize('NFC')
}

export function requireTitle(base: Element): TitleField {
  return mustBeOne(all<TitleField>(base, FORM.title), 'title-ambiguous')
}

export function requireCaption(base: Element): HTMLElement {
  const editor = mustBeOne(all(base, EDITABLE), 'caption-ambiguous')
  must(editor.matches(FORM.caption), 'caption-ambiguous')
  return editor
}

/** A collapsed gallery cuts off its later rows. */
export function isClipped(gallery: Element): boolean {
  const { overflowY, overflow } = getComputedStyle(gallery)
  const cuts = ['hidden', 'clip'].includes(overflowY || overflow)
  return cuts && gallery.scrollHeight > gallery.clientHeight + 1
}

export function uploadStateOf(card: Element): FinalCard['uploadState'] {
  if (card.querySelector(FORM.failureMask)) return 'failed'
  const isPending = card.classList.contains('dragging-placeholder') || card.querySelector(PENDING)
  return isPending ? 'pending' : 'settled'
}

/** Only a card that has failed or is on its way may lack its image. */
export function findCardImage(card: Element, reason: string): HTMLImageElement | undefined {
  const [image, ...others] = all<HTMLImageElement>(card, 'img')
  must(others.length === 0, reason)
  must(image ? image.matches(FORM.cardImage) : uploadStateOf(card) !== 'settled', reason)
  return image
}

export function hasDocument(): boolean {
  return document.body !== null
}

/** Answers the test whether this is still the same page, at exactly the same address. */
export function pinDocument(): () => boolean {
  const { documentElement, body } = document
  const { href } = location
  return () =>
    document.documentElement === documentElement && document.body === body && location.href === href
}
