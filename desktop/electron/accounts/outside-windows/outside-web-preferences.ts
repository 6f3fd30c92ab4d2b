import type { Session, WebPreferences } from 'electron'

/** How every window runs that shows an outside site: nothing of the host can be reached from it. */
export function outsideWebPreferences(session: Session): WebPreferences {
  return {
    session,
    sandbox: true,
    contextIsolation: true,
    nodeIntegration: false,
    webviewTag: false,
    webSecurity: true,
  }
}
