import { isHitAtCentre } from '../../../page/hit-test.ts'
import { allVisible } from '../../../page/visibility.ts'
import { SHOWN, wordsOf } from './page-basics.ts'

const DIALOGS = '[role="dialog"],[role="alertdialog"],[class*="modal"],[class*="dialog"]'
const WHAT_WAS_LEFT = /草稿|上次|未(?:保存|发[布表]|完成)/u
/** In one breath: guides and assistants speak of drafts too, and ask about something else. */
const ASKS_TO_RETURN =
  /是否[^，。：！？?]*(?:恢复|继续(?:编辑|创作|写))|(?:恢复|继续(?:编辑|创作|写))[^，。：！？?]*(?:吗|[？?])/u
const MAX_LENGTH = 200

/** Whether the platform waits to be told what becomes of a draft that was left in its editor. */
export function asksAboutOlderDraft(): boolean {
  return allVisible(document, DIALOGS, { ...SHOWN, inherited: true }).some((dialog) => {
    const text = wordsOf(dialog)
    return (
      text.length <= MAX_LENGTH &&
      WHAT_WAS_LEFT.test(text) &&
      ASKS_TO_RETURN.test(text) &&
      // Dialogs that wait for their turn may stand beside the page.
      isHitAtCentre(dialog)
    )
  })
}
