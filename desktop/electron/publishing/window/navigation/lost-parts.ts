import type { ControlledWindow } from '../host/controlled-window.ts'
import type { WindowDiagnostics } from '../observation/window-diagnostics.ts'
import type { WindowWaits } from '../waits/window-waits.ts'
import type { NavigationGate } from './navigation-gate.ts'

/** By then an editor stands, unless it lacks something. */
const STARTUP_MS = 10_000
/** A new code would replace the one that somebody is scanning, and no editor comes up there. */
const SIGN_IN = /login|passport|sso|captcha|verify/iu

export interface LostPartsOptions {
  controlled: ControlledWindow
  gate: Pick<NavigationGate, 'load'>
  waits: Pick<WindowWaits, 'isSafeToReload'>
  diagnostics: Pick<WindowDiagnostics, 'onResourceFailure'>
}

/**
 * Knows whether the network has lost a part of the page on screen, which then may never become an editor.
 * Some pages lack a part for good, such as a blocked counter, so a window loads one anew only once.
 */
export class LostParts {
  private readonly options: LostPartsOptions
  private arrivedAt = 0
  private lost: 'page' | 'part' | undefined
  private wereFetched = false

  constructor(options: LostPartsOptions) {
    this.options = options
    const { page } = options.controlled
    const { id } = page
    page.on('did-navigate', () => {
      this.arrivedAt = Date.now()
      this.lost = undefined
    })
    options.diagnostics.onResourceFailure(({ webContentsId, resourceType, error }) => {
      // Pages give requests up by themselves.
      if (webContentsId !== id || error === 'net::ERR_ABORTED') return
      if (resourceType === 'mainFrame') this.lost = 'page'
      if (resourceType === 'script' || resourceType === 'xhr') this.lost ??= 'part'
    })
  }

  /** Loads the page anew if it has waited long enough, and nobody has begun to do anything in it. */
  async fetch(): Promise<void> {
    const { controlled, gate, waits } = this.options
    const isSlow = Date.now() - this.arrivedAt >= STARTUP_MS
    if (!this.lost || this.wereFetched || !isSlow) return
    if (this.lost === 'part' && SIGN_IN.test(controlled.address)) return
    if (this.lost === 'part' && !(await waits.isSafeToReload())) return
    this.wereFetched = true
    await gate.load(controlled.address)
  }
}
