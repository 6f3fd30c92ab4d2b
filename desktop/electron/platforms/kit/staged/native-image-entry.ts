import { clickPage } from '../../../accounts/outside-windows/page-input.ts'
import { sleep } from '../../../core/timers.ts'
import type { ImageUploadWindow } from '../../../publishing/window/window-contract.ts'
import { centreInWindow } from '../native-keys.ts'
import type { ImageAnswer, ImageRequest } from './staged-commands.ts'

/** A real click waits its turn in a busy page, so its grant lasts as long as a command may take. */
export const NATIVE_PICKER_GRANT_MS = 5000

/** The page answers a click a moment after it was sent. */
const CLICK_PAUSE_MS = 80
const SCOPES = new Set<unknown>(['body', 'cover', 'picker'])

export interface ImageEntry {
  /** The page's `image` command, and one real click on the control that it names, if any. */
  imageCommand(request: ImageRequest): Promise<ImageAnswer>
}

export interface ImageEntryOptions {
  signal: AbortSignal
  ask: (request: ImageRequest) => Promise<ImageAnswer>
  /** With it the page marks the element in which a click may open the file chooser. */
  rootAttribute: string
  /** Takes the marked element's place for an entry that makes its file input when clicked. */
  transientRoot?: string
}

export function nativeImageEntry(
  browser: Pick<ImageUploadWindow, 'window' | 'prepareNativeInput' | 'withImagePickerTrigger'>,
  { signal, ask, rootAttribute, transientRoot }: ImageEntryOptions,
): ImageEntry['imageCommand'] {
  const chooserRoot = ({ shadowEntry, nativeScope }: ImageAnswer) => {
    if (shadowEntry === true && transientRoot) return transientRoot
    return SCOPES.has(nativeScope) ? `[${rootAttribute}="${nativeScope}"]` : undefined
  }
  return async (request) => {
    if (!(await browser.prepareNativeInput())) return { inserted: false, reason: 'input-not-ready' }
    const answer = await ask(request)
    if (!answer.target) return answer
    signal.throwIfAborted()
    const point = answer.hitTest && centreInWindow(browser, answer.target)
    if (!point) return { inserted: false, reason: 'target-unavailable' }
    const clickEntry = async () => {
      await clickPage(browser.window.webContents, point)
      await sleep(CLICK_PAUSE_MS, signal)
    }
    const rootSelector = chooserRoot(answer)
    await (rootSelector
      ? browser.withImagePickerTrigger(clickEntry, { rootSelector })
      : clickEntry())
    return { ...answer, clicked: true }
  }
}
