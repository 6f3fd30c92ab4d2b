import type { Session, WebPreferences } from 'electron'

/**
 * How every window runs that shows an outside site: nothing of the host can be reached from it. One that
 * is `automated` works by itself, and one that is `unattended` is never seen by anybody either.
 */
export function outsideWebPreferences(
  session: Session,
  {
    unattended = false,
    automated = unattended,
  }: { unattended?: boolean; automated?: boolean } = {},
): WebPreferences {
  return {
    session,
    sandbox: true,
    contextIsolation: true,
    nodeIntegration: false,
    webviewTag: false,
    webSecurity: true,
    // Its page must work as quickly as one in front, also when it is minimised or covered.
    ...(automated && { backgroundThrottling: false }),
    // A message box would hold it for good.
    ...(unattended && { disableDialogs: true }),
  }
}
