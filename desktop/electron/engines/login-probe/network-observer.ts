import type { Session } from 'electron'
import type { EngineKey } from '#bridge/platforms.ts'
import { isEnginePage } from '../catalogue/engine-catalogue.ts'

export interface NetworkObserver {
  /** Whether the engine itself has ever answered with a page. An error page is never a login. */
  hasVerifiedMainFrame(): boolean
}

export function createEngineNetworkObserver(engine: EngineKey, session: Session): NetworkObserver {
  let isVerified = false
  session.webRequest.onCompleted({ urls: ['https://*/*'] }, ({ resourceType, url, statusCode }) => {
    const isAnswered = statusCode >= 200 && statusCode < 400
    if (resourceType === 'mainFrame' && isAnswered && isEnginePage(engine, url)) isVerified = true
  })
  return { hasVerifiedMainFrame: () => isVerified }
}
