import { allVisible } from '../../../page/visibility.ts'
import { SHOWN, wordsOf } from './page-basics.ts'

const DIALOGS = '[role="dialog"],[role="alertdialog"],[class*="modal"],[class*="dialog"]'
const BRINGS_BACK = /恢复|继续(?:编辑|创作|写)/u
const WHAT_WAS_LEFT = /草稿|上次|未(?:保存|发[布表]|完成)/u
const ASKS = /是否|吗|[?？]/u
const MAX_LENGTH = 200

/** Whether the platform waits to be told what becomes of a draft that was left in its editor. */
export function asksAboutOlderDraft(): boolean {
  return allVisible(document, DIALOGS, SHOWN).some((dialog) => {
    const text = wordsOf(dialog)
    return (
      text.length <= MAX_LENGTH &&
      [BRINGS_BACK, WHAT_WAS_LEFT, ASKS].every((word) => word.test(text))
    )
  })
}
