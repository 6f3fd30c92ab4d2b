import { all, only } from '../../../page/elements.ts'
import type { PickerAnswer, UploadOffer } from '../../kit/common-commands.ts'
import { BUTTONS } from '../../kit/page/controls.ts'
import { answerUploadOffer, declaredImageInputs } from '../../kit/page/images.ts'
import { findLabelled, isUsable } from './sohu-controls.ts'
import { isCoverItem } from './sohu-fields.ts'
import { activeCoverBoard, LOCAL_TAB, selectCoverMain, TABS } from './sohu-panels.ts'

export const COVER_ENTRY = '.cover-button > .upload-file.mp-upload'

const ENTRIES = `${BUTTONS},label,a`
const ENTRY_LABELS = ['本地上传', '上传图片', '选择图片', '上传本地图片', '上传封面', '选择封面']

/** Gets a panel, or the cover's region, to show the one file input that is to take the image. */
export function uploadTarget(root: HTMLElement, offer: UploadOffer): PickerAnswer {
  if (!root.matches('.win-mask,.select-dialog')) return offerInputOf(root, offer)
  const isCoverDialog = root.matches('.select-dialog')
  const main = isCoverDialog ? selectCoverMain(root) : all(root, ':scope > .main')[0]
  const tab = main && only(findLabelled(main, TABS, LOCAL_TAB))
  if (!tab) return { inputReady: false, reason: 'ambiguous-local-tab' }
  if (!tab.matches('.selected')) {
    if (offer.openEntry) tab.click()
    return { inputReady: false, clicked: offer.openEntry }
  }
  if (!isCoverDialog) return offerInputOf(root, offer)
  const board = activeCoverBoard(root)
  return board?.querySelector(':scope > .upload-area')
    ? offerInputOf(board, offer)
    : { inputReady: false, reason: 'local-board-not-ready' }
}

export function takesFiles(root: HTMLElement): boolean {
  return declaredImageInputs(root).length > 0 || localEntries(root).length > 0
}

function offerInputOf(root: HTMLElement, offer: UploadOffer): PickerAnswer {
  return answerUploadOffer(offer, {
    inputs: declaredImageInputs(root),
    entries: localEntries(root),
  })
}

function localEntries(root: HTMLElement): HTMLElement[] {
  return findLabelled(root, `${ENTRIES},${COVER_ENTRY}`, ...ENTRY_LABELS)
    .filter(
      (entry) => !entry.matches(COVER_ENTRY) || isCoverItem(entry.parentElement?.parentElement),
    )
    .filter(isUsable)
}
