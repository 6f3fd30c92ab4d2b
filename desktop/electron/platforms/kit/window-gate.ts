import type { BrowserWindow } from 'electron'
import { sleep } from '../../core/timers.ts'
import type { PlatformWindowInput } from './run-adapter.ts'

const SETTLE_POLLS = 25
const SETTLE_POLL_MS = 20

/**
 * The `beforeNavigate` of a platform's window. It lets the held-back navigation end first: until then
 * the old document answers no command, and only that document knows of the click.
 */
export function askRunOnceSettled(
  { onNavigation, signal }: PlatformWindowInput,
  windowOf: () => BrowserWindow,
): (address: string) => Promise<boolean> {
  return async (address) => {
    const window = windowOf()
    const isLoading = () => !window.isDestroyed() && window.webContents.isLoadingMainFrame()
    for (let poll = 0; poll < SETTLE_POLLS && isLoading(); poll++)
      await sleep(SETTLE_POLL_MS, signal)
    return (await onNavigation?.(address)) ?? false
  }
}
