import type { Session, WebPreferences } from 'electron'

/**
 * How every window runs that shows an outside site: nothing of the host can be reached from it.
 * `unattended` is for one that nobody will ever see.
 */
export function outsideWebPreferences(
  session: Session,
  { unattended = false } = {},
): WebPreferences {
  return {
    session,
    sandbox: true,
    contextIsolation: true,
    nodeIntegration: false,
    webviewTag: false,
    webSecurity: true,
    // Its page must work as quickly as one in front, and a message box would hold it for good.
    ...(unattended && { backgroundThrottling: false, disableDialogs: true }),
  }
}
