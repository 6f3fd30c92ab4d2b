import { BILIBILI } from '../../../core/settings/platforms.ts'
import { isBlank } from '../../../page/editing.ts'
import { isFormUntouched } from '../../../page/untouched-form.ts'
import { allVisible, isVisible } from '../../../page/visibility.ts'
import { EDITORS, showsEditor, VISIBLE } from './observed-page.ts'
import { COLUMN_LIST, CREATOR_SHELL, findListFrame } from './platforms/bilibili-frame.ts'

const WORK_IN_PROGRESS = [
  '[role="dialog"], .dialog, .dialog_wrp, .weui-desktop-dialog, [aria-modal="true"]',
  '[aria-busy="true"]',
].join(', ')

const TEXT_FIELDS = `${EDITORS}, [role="textbox"]`

const WORKING_QUERY = /draft|edit|write|login|passport|captcha/iu

/** True only when a reload loses nothing that the user or the platform has put into the page. */
export default function publishingWaitRefreshSafe(): boolean {
  if (!isAtRest(document)) return false
  const frames = visibleFrames(document)
  return frames.length === 0 || isRestingBilibiliList(frames)
}

/** What a frame holds is unknown, but for the one in which Bilibili shows its list. */
function isRestingBilibiliList(frames: HTMLIFrameElement[]): boolean {
  const shell = new URL(document.URL)
  const isShell =
    shell.origin === `https://${BILIBILI.creatorHost}` && shell.pathname === CREATOR_SHELL
  const found = isShell && frames.length === 1 && findListFrame(frames, shell, COLUMN_LIST)
  if (!found) return false
  const { list, declared, actual } = found
  if (actual.username || actual.password) return false
  if (WORKING_QUERY.test(declared.search + actual.search)) return false
  return isAtRest(list) && visibleFrames(list).length === 0
}

function isAtRest(root: Document): boolean {
  const focused = root.activeElement
  return (
    root.readyState === 'complete' &&
    allVisible(root, WORK_IN_PROGRESS, VISIBLE).length === 0 &&
    !showsEditor(VISIBLE, root) &&
    allVisible(root, TEXT_FIELDS, VISIBLE).every(isBlank) &&
    !(focused?.matches('input, select, button, a') && isVisible(focused, VISIBLE)) &&
    isFormUntouched(root, VISIBLE)
  )
}

function visibleFrames(root: Document): HTMLIFrameElement[] {
  return allVisible(root, 'iframe', VISIBLE)
}
