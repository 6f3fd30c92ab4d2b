import { innermost, only } from '../../../page/elements.ts'
import { allVisible } from '../../../page/visibility.ts'
import { findPressable } from '../../kit/page/controls.ts'
import { SHOWN, wordsOf } from '../../kit/page/page-basics.ts'
import { ANY_DIALOG, DIALOG, PUBLISH_DIALOG } from './csdn-fields.ts'

const TEMPLATE_DIALOG = ':is([role="dialog"][aria-label*="模版"],#reset_inner)'
const REAL_NAME_DEMAND = /请先(?:完成)?实名认证|实名认证后(?:才能|即可)(?:发布|发文|创作)/u

/** The editor offers its templates in a dialog over everything. Answers whether one was closed. */
export function closeTemplateDialog(): boolean {
  const dialogs = allVisible(document, `${TEMPLATE_DIALOG}:not(.modal__publish-article)`, SHOWN)
  const [close] = dialogs.flatMap((dialog) =>
    findPressable(dialog, 'button.modal__close-button:not(.inner_close)', SHOWN),
  )
  close?.click()
  return close !== undefined
}

export function lookForDialog(): { open: boolean } {
  return { open: allVisible(document, ANY_DIALOG, SHOWN).length > 0 }
}

export function demandsRealName(): boolean {
  const selector = `:is(${DIALOG},.el-dialog):not(.modal__publish-article,#reset_inner)`
  return allVisible(document, selector, SHOWN).some((dialog) => {
    const text = wordsOf(dialog)
    return text.length <= 300 && REAL_NAME_DEMAND.test(text)
  })
}

export function findPublishDialog(): HTMLElement | undefined {
  const named = only(allVisible(document, PUBLISH_DIALOG, SHOWN))
  if (named) return named
  const selector = `:is(${DIALOG}):not([aria-label*="模版"],#reset_inner,:has(#reset_inner))`
  const dialogs = innermost(allVisible(document, selector, SHOWN))
  const declaring = only(dialogs.filter((dialog) => dialog.textContent.includes('创作声明')))
  if (declaring) return declaring
  const lone = only(dialogs)
  return lone?.textContent.includes('发布文章') ? lone : undefined
}
