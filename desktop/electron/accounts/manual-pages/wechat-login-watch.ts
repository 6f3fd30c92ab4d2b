import type { WebContents } from 'electron'
import { every } from '../../core/timers.ts'
import {
  createWechatManualSession,
  type WechatManualSessionOptions,
  type WechatObservation,
} from './wechat-manual-session.ts'

const CHECK_MS = 1000

/** Keeps the login of a WeChat account up to date with what its user does in a window, until that ends. */
export function watchWechatLogin(
  page: WebContents,
  ended: AbortSignal,
  options: Omit<WechatManualSessionOptions, 'read'>,
): void {
  let documents = 0
  page.on('did-start-navigation', ({ isMainFrame }) => {
    if (isMainFrame) documents++
  })

  const read = async (): Promise<WechatObservation | undefined> => {
    if (ended.aborted) return undefined
    const document = documents
    const url = page.getURL()
    const isLoading = page.isLoadingMainFrame()
    return {
      url,
      isLoading,
      cookies: await page.session.cookies.get({}),
      isCurrent: () =>
        !ended.aborted &&
        documents === document &&
        page.getURL() === url &&
        !page.isLoadingMainFrame(),
    }
  }

  const login = createWechatManualSession({ ...options, read })
  const check = () => void login.check()
  page.on('did-finish-load', check)
  const stopChecking = every(CHECK_MS, check)
  ended.addEventListener('abort', () => {
    stopChecking()
    login.stop()
  })
}
