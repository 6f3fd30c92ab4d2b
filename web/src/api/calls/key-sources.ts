import type { ArticleSyncSettings, MonitorSettings } from '../../contracts/settings/key-settings.ts'
import { clientToken, dropLegacyKey, readLegacyKey } from '../../session/session-store.ts'
import { desktopSources } from './desktop-sources.ts'
import { isDefiniteRefusal } from '../write-outcome.ts'

/** Keys that older consoles kept in the browser are moved to the account before it is read. */

const SAVE = {
  article: desktopSources.saveArticleSettings,
  monitor: desktopSources.saveMonitorSettings,
}
type KeyKind = keyof typeof SAVE

/** By kind and token, so that two pages share one move and no account gets a key twice. */
const moves = new Map<string, Promise<void>>()

export async function loadArticleSourceSettings(): Promise<ArticleSyncSettings> {
  await moveLegacyKey('article')
  return desktopSources.desktopArticleSettings()
}

export async function loadMonitorSourceSettings(): Promise<MonitorSettings> {
  await moveLegacyKey('monitor')
  return desktopSources.monitorSettings()
}

export function keySourceStatusText(settings?: ArticleSyncSettings | MonitorSettings): string {
  if (settings?.source === 'identity') return '已关联网页账号'
  if (settings?.unavailable) return 'API已失效'
  return settings?.configured ? 'API已配置' : 'API未配置'
}

/** Never fails: the settings can be read all the same. */
async function moveLegacyKey(kind: KeyKind): Promise<void> {
  const key = readLegacyKey(kind)
  const token = clientToken()
  if (!key || !token) return
  const id = `${kind}:${token}`
  let move = moves.get(id)
  if (!move) {
    move = SAVE[kind](key).then(
      () => dropLegacyKey(kind, key),
      (error: unknown) => {
        // After any other failure it waits, as the browser holds the only copy.
        if (isDefiniteRefusal(error, [])) dropLegacyKey(kind, key)
        else moves.delete(id)
      },
    )
    moves.set(id, move)
  }
  await move
}
