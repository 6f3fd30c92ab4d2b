import type { BrowserWindow } from 'electron'
import { isAbortedLoad } from '../outside-windows/auth-load-error.ts'
import { WECHAT_MP_EDITOR } from '../login-rules/platform-editors.ts'
import { within } from '../../core/time-limit.ts'
import { openWechatMpEditor } from '../login-rules/wechat-mp-entry.ts'

/**
 * Shows one of the platform's pages. WeChat's editor opens by way of the home page; where that doesn't lead
 * to it, the window stays there for its user. `limitMs` holds for each load.
 */
export async function loadPlatformPage(
  window: BrowserWindow,
  address: string,
  { signal, limitMs }: { signal: AbortSignal; limitMs?: number },
): Promise<void> {
  const load = (target: string) => {
    const loaded = window.loadURL(target).catch((error: unknown) => {
      // Pages lead on while they load, and users go elsewhere.
      if (!isAbortedLoad(error)) throw error
    })
    return limitMs === undefined ? loaded : within(limitMs, signal, loaded)
  }
  if (address === WECHAT_MP_EDITOR) {
    await openWechatMpEditor({ load, url: () => window.webContents.getURL(), signal })
  } else {
    await load(address)
  }
}
