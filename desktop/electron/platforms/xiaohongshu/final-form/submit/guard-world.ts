import type { BrowserWindow } from 'electron'
import { ISOLATED_WORLD } from '../../../../core/isolated-world.ts'
import { within } from '../../../../core/time-limit.ts'

/** The guard lives where all of the host's commands run, out of the page's sight. */
const XHS_FINAL_FORM_GUARD_WORLD = ISOLATED_WORLD

/**
 * Runs a script past the window's commands, which take none once the task has stopped. Answers nothing
 * when it fails or is late, or the window has gone.
 */
export function runInGuardWorld(
  window: BrowserWindow,
  code: string,
  limitMs: number,
): Promise<unknown> {
  const answer = startInGuardWorld(window, code)
  return within(limitMs, new AbortController().signal, answer).catch(() => undefined)
}

/** The same without a limit: it may never settle. */
export async function startInGuardWorld(window: BrowserWindow, code: string): Promise<unknown> {
  if (isGone(window)) return undefined
  return window.webContents
    .executeJavaScriptInIsolatedWorld(XHS_FINAL_FORM_GUARD_WORLD, [{ code }])
    .catch(() => undefined)
}

export function isGone(window: BrowserWindow): boolean {
  return window.isDestroyed() || window.webContents.isDestroyed()
}
