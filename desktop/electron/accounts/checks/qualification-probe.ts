import type { QualificationCode } from '#bridge/platform-auth-channel.ts'
import type { PlatformKey } from '#bridge/platforms.ts'
import { isRecord } from '#bridge/shapes.ts'
import { deadline, sleep } from '../../core/timers.ts'
import type { QualificationProbeResult } from './account-qualification.ts'
import type { BrowserCookie } from '../outside-windows/browser-cookie.ts'

/** A publishing window, as far as the probe uses one: it types, saves and submits nothing. */
export interface EditorWindow {
  load(address: string): Promise<unknown>
  command(name: 'inspect'): Promise<unknown>
  dispose(): unknown
}

export interface EditorWindowOptions {
  accountId: string
  cookies: readonly BrowserCookie[]
  signal: AbortSignal
  show: false
  unattended: true
  /** Lets the platform lead the window wherever it likes. */
  onNavigation: () => Promise<boolean>
}

/** Where a platform's articles are written, and who opens the window for it. */
export interface ArticleEditor {
  address: string
  /** Must use the page scripts that ship with the client, never downloaded ones. */
  openWindow: (options: EditorWindowOptions) => Promise<EditorWindow>
}

/** What the editor's page shows while the platform lets the account sign in but not publish. */
const BLOCKERS = {
  sohu: ({ blocker }: PageState) => {
    if (blocker === 'real-name-required') return 'SH_REALNAME_REQUIRED'
    return blocker === 'account-review-rejected' ? 'SH_ACCOUNT_REVIEW_REQUIRED' : undefined
  },
  netease: ({ enrollmentRequired }: PageState) =>
    enrollmentRequired === true ? 'NE_ACCOUNT_SETUP_REQUIRED' : undefined,
  dayu: ({ admissionPending }: PageState) =>
    admissionPending === true ? 'DY_ADMISSION_REQUIRED' : undefined,
  csdn: ({ realNameRequired }: PageState) =>
    realNameRequired === true ? 'CSDN_REALNAME_REQUIRED' : undefined,
} satisfies Partial<Record<PlatformKey, (page: PageState) => QualificationCode | undefined>>

type PageState = Record<string, unknown>
type QualifyingPlatform = keyof typeof BLOCKERS

export interface QualificationProbeOptions {
  editors: Readonly<Partial<Record<PlatformKey, ArticleEditor>>>
  /** For the whole probe. */
  timeoutMs?: number
  pollMs?: number
}

export interface ProbedAccount {
  accountId: string
  platformKey: PlatformKey
  cookies: readonly BrowserCookie[]
  signal?: AbortSignal
  /** Hears that a window was opened; it is closed again before the probe answers. */
  onOpened?: () => void
}

/**
 * Opens the platform's editor with the account's stored login, unseen, to find out whether the platform
 * lets the account publish. Never fails: what can't be found out is inconclusive.
 */
export async function runQualificationProbe(
  { editors, timeoutMs = 45_000, pollMs = 350 }: QualificationProbeOptions,
  { accountId, platformKey, cookies, signal: caller, onOpened }: ProbedAccount,
): Promise<QualificationProbeResult> {
  if (!isQualifying(platformKey)) return { outcome: 'unsupported' }
  const editor = editors[platformKey]
  if (!editor) return { outcome: 'inconclusive' }
  const { address, openWindow } = editor
  const signal = deadline(timeoutMs, caller)
  let window: EditorWindow | undefined
  try {
    signal.throwIfAborted()
    window = await openWindow({
      accountId,
      cookies,
      signal,
      show: false,
      unattended: true,
      onNavigation: async () => true,
    })
    onOpened?.()
    await window.load(address)
    for (;;) {
      signal.throwIfAborted()
      const result = readPage(platformKey, await window.command('inspect'))
      if (result) return result
      await sleep(pollMs, signal)
    }
  } catch {
    return { outcome: 'inconclusive' }
  } finally {
    await dispose(window)
  }
}

function isQualifying(platform: PlatformKey): platform is QualifyingPlatform {
  return Object.hasOwn(BLOCKERS, platform)
}

/** Undefined as long as the editor may still appear. */
function readPage(
  platform: QualifyingPlatform,
  page: unknown,
): QualificationProbeResult | undefined {
  if (!isRecord(page)) return undefined
  const code = BLOCKERS[platform](page)
  // An editor may open and still tell that nothing may be published from it.
  if (code) return { outcome: 'blocked', code, observedAt: new Date().toISOString() }
  if (page.ready === true) return { outcome: 'clear' }
  return page.login === true || page.verification === true ? { outcome: 'inconclusive' } : undefined
}

async function dispose(window: EditorWindow | undefined): Promise<void> {
  try {
    await window?.dispose()
  } catch {
    // The answer stands all the same.
  }
}
