import type { EngineState } from '../catalogue/engine-state.ts'
import type { EngineChat } from './engine-chat.ts'
import { callText } from './page-evaluation.ts'
import { isWorthRetrying } from './page-load.ts'
import restoreStorage from './page/restore-storage.page.ts?page'
import { restoreMonitorCookies } from './session-cookies.ts'

const RETRY_DELAY_MS = 1000

/** Gives the window its saved login, then its first page. */
export async function restoreAndLoad(chat: EngineChat): Promise<void> {
  const { setup, browser } = chat
  const restoringScript = setup.seed && (await restoreLogin(chat, setup.seed))
  try {
    await loadInitialAddress(chat)
  } catch (error) {
    if (!isWorthRetrying(error)) throw error
    await browser.pause(RETRY_DELAY_MS)
    await loadInitialAddress(chat)
  }
  // Left in place, it would bring the login back after a logout.
  if (restoringScript)
    await browser.command('Page.removeScriptToEvaluateOnNewDocument', restoringScript)
}

export async function loadInitialAddress({ setup, browser, trace }: EngineChat): Promise<void> {
  trace.stage = 'navigation'
  trace.loadAttempt += 1
  await browser.load(setup.initialAddress)
}

async function restoreLogin(
  { setup, browser, trace }: EngineChat,
  seed: EngineState,
): Promise<{ identifier: string }> {
  trace.stage = 'restore-cookies'
  await restoreMonitorCookies(setup.engine, seed.cookies, browser.command)
  trace.stage = 'restore-storage'
  await browser.command('Page.enable')
  const source = callText(restoreStorage, [seed.origin, seed.localStorage, seed.sessionStorage])
  return (await browser.command('Page.addScriptToEvaluateOnNewDocument', { source })) as {
    identifier: string
  }
}
