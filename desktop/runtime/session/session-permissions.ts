import type * as Electron from 'electron'
import type { Browser } from '../chromium/browser.ts'

type CheckHandler = Parameters<Electron.Session['setPermissionCheckHandler']>[0]
type Permission = Parameters<NonNullable<CheckHandler>>[1]

/** Electron's names for what pages can ask `navigator.permissions` about. */
const PERMISSIONS: Record<string, Permission> = {
  accelerometer: 'sensors',
  'background-sync': 'background-sync',
  camera: 'media',
  'clipboard-read': 'clipboard-read',
  'clipboard-write': 'clipboard-sanitized-write',
  'display-capture': 'display-capture',
  geolocation: 'geolocation',
  'idle-detection': 'idle-detection',
  'local-fonts': 'local-fonts',
  microphone: 'media',
  midi: 'midi',
  notifications: 'notifications',
  'payment-handler': 'payment-handler',
  'persistent-storage': 'persistent-storage',
  'screen-wake-lock': 'screen-wake-lock',
  'window-management': 'window-management',
}

/**
 * Denies the pages of a context what the host's check refuses. The browser cannot ask the host for
 * each page, so the check is asked once, for no page in particular.
 */
export async function applyPermissionCheck(
  browser: Browser,
  browserContextId: string | undefined,
  check: CheckHandler,
): Promise<void> {
  await browser.root.send('Browser.resetPermissions', { browserContextId })
  for (const [name, permission] of Object.entries(PERMISSIONS)) {
    if (!check || check(null, permission, '', { isMainFrame: true })) continue
    await browser.root.send('Browser.setPermission', {
      permission: { name },
      setting: 'denied',
      browserContextId,
    })
  }
}
