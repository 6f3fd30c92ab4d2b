/** The panels in which images are chosen, for the body and for the cover. They look much alike. */
import { all, innermost, only } from '../../../page/elements.ts'
import { attributeText } from '../../../page/page-text.ts'
import { BUTTONS } from '../../kit/page/controls.ts'
import { isUploaded } from '../../kit/page/images.ts'
import { imageRows } from './sohu-content.ts'
import { findLabelled, isUsable, platformText, shown } from './sohu-controls.ts'
import { coverRegions } from './sohu-fields.ts'

export const TABS = ':scope > .dialog-title > h3'
export const LOCAL_TAB = '本地上传'
export const BODY_TAB = '正文图片'

const KNOWN_TABS = new Set([LOCAL_TAB, BODY_TAB, '素材库'])
const OLDER_BODY_PANELS = '.image-upload-panel,.picture-adder,.image-dialog'
const PANELS = `[role="dialog"],.edui-dialog,${OLDER_BODY_PANELS},.win-mask,.select-dialog`
const HEADINGS = 'h1,h2,h3,[role="heading"],.edui-dialog-title,.modal-title'

type Purpose = 'body' | 'cover'

/** Those that are open. */
export function imagePanels(purpose: Purpose): HTMLElement[] {
  return innermost(shown(document, PANELS).filter((panel) => purposeOf(panel) === purpose))
}

/** The inside of the cover dialog, when the panel is that dialog. */
export function selectCoverMain(panel: HTMLElement): HTMLElement | undefined {
  if (!panel.matches('.select-dialog')) return undefined
  const isOfCover = (main: HTMLElement) =>
    hasTabs(main, BODY_TAB, LOCAL_TAB) &&
    all(main, ':scope > .cover-tip').some((tip) =>
      platformText(tip).startsWith('封面图片尺寸应大于450*300'),
    )
  return only(shown(panel, '.main').filter(isOfCover))
}

/** The cover dialog holds a board for each of its tabs, and shows one. */
export function activeCoverBoard(panel: HTMLElement): HTMLElement | undefined {
  const main = selectCoverMain(panel)
  return main && only(shown(main, ':scope > .board'))
}

/** Whether the board's counter says that one picture is chosen. */
export function countsOneChoice(board: HTMLElement): boolean {
  const counter = only(shown(board, '.pagination-wrapper .success-number'))
  return (
    counter !== undefined &&
    platformText(counter) === '最多可选择1张封面图，已选择1张' &&
    counter.querySelector('i')?.textContent.trim() === '1'
  )
}

export function imagePanelContent(panel: HTMLElement): HTMLElement | undefined {
  if (panel.matches('.select-dialog')) return activeCoverBoard(panel)
  const isBodyOverlay = panel.matches('.win-mask') && overlayPurpose(panel) === 'body'
  return isBodyOverlay ? all(panel, ':scope > .main > .local-upload')[0] : panel
}

export function panelUploadPending(content: HTMLElement): boolean {
  return shown(content, '.uploading,.error-bar').length > 0
}

export function showsOneImage(content: HTMLElement): boolean {
  const row = only(imageRows(content))
  return row !== undefined && isUploaded(row)
}

export function confirmationTargets(root: HTMLElement, ...labels: string[]): HTMLElement[] {
  const controls = `${BUTTONS},.bottom-buttons > p.button.positive-button`
  return findLabelled(root, controls, ...labels).filter(isUsable)
}

function purposeOf(panel: HTMLElement): Purpose | undefined {
  if (panel.closest('.select-dialog')) return selectCoverMain(panel) && 'cover'
  if (panel.matches('.win-mask')) return overlayPurpose(panel)
  const name = `${attributeText(panel, ['aria-label', 'title'])} ${panel.querySelector(HEADINGS)?.textContent ?? ''}`
  if (name.includes('封面')) return 'cover'
  const takesImages = /图片|配图/u.test(name) || panel.matches(OLDER_BODY_PANELS)
  return takesImages && !coverRegions().some((cover) => cover.contains(panel)) ? 'body' : undefined
}

function overlayPurpose(overlay: HTMLElement): Purpose | undefined {
  const [main] = all(overlay, ':scope > .main')
  if (!main || !hasTabs(main, LOCAL_TAB)) return undefined
  if (hasTabs(main, BODY_TAB) || main.querySelector('.cover-tip')) return 'cover'
  return main.querySelector('.local-upload') ? 'body' : undefined
}

/** These, and none that an image panel isn't known to have. */
function hasTabs(main: HTMLElement, ...needed: string[]): boolean {
  const tabs = shown(main, TABS).map(platformText)
  return needed.every((tab) => tabs.includes(tab)) && tabs.every((tab) => KNOWN_TABS.has(tab))
}
