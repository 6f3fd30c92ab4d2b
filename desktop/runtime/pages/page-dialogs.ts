import type { ProtocolSession } from '../chromium/browser.ts'

export interface DialogRules {
  /** The window's `disableDialogs`. */
  disabled: boolean
  /** Asks the host whether a page that objects is left all the same. */
  insistsOnLeaving: () => boolean
}

const NO_PROMPT = `window.prompt = () => {
  throw new Error('prompt() is not supported.')
}`

/**
 * Treats the boxes of a page as Electron does: `alert` and `confirm` hold the page until somebody
 * answers, also in a window that nobody sees.
 */
export async function followDialogs(page: ProtocolSession, rules: DialogRules): Promise<void> {
  const answer = (accept: boolean): void =>
    void page.send('Page.handleJavaScriptDialog', { accept }).catch(() => {})
  page.on('Page.javascriptDialogOpening', ({ type }) => {
    if (type === 'beforeunload') answer(rules.insistsOnLeaving())
    else if (rules.disabled) answer(false)
  })
  await page.send('Page.addScriptToEvaluateOnNewDocument', { source: NO_PROMPT })
}
