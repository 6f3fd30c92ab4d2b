import { ENGINE_KEYS, PLATFORM_KEYS, type EngineKey, type PlatformKey } from '#bridge/platforms.ts'
import { EngineModel } from './engines/engine-model.ts'
import { ENGINE_SITES } from './engines/engine-sites.ts'
import type { Clutter } from './kit/clutter.ts'
import { PlatformModel } from './platform-model.ts'
import { PLATFORM_SITES } from './platforms.ts'
import { startSites, type RunningSites } from './server.ts'

export interface AllSites extends RunningSites {
  platforms: Record<PlatformKey, PlatformModel>
  engines: Record<EngineKey, EngineModel>
  /** Pages as people really find them: full of what has nothing to do with the work at hand. */
  clutterUp: (...kinds: readonly Clutter[]) => void
}

const OLDER_TITLES = ['请先完成实名认证再预约安装', '小区管理员提醒：扫码预约上门换芯']

/** Everything outside that the client talks to, for a test of the running client or the demo. */
export async function startAllSites({ clock = Date.now, logged = true } = {}): Promise<AllSites> {
  const platforms = Object.fromEntries(
    PLATFORM_KEYS.map((key) => [key, new PlatformModel(clock)]),
  ) as AllSites['platforms']
  const engines = Object.fromEntries(
    ENGINE_KEYS.map((key, place) => [key, new EngineModel(clock, place)]),
  ) as AllSites['engines']
  const sites = [
    ...PLATFORM_KEYS.map((key) => PLATFORM_SITES[key](platforms[key])),
    ...ENGINE_KEYS.map((key) => ENGINE_SITES[key](engines[key])),
  ]
  const running = await startSites(sites, { logged })
  const clutterUp = (...kinds: readonly Clutter[]) => {
    for (const kind of kinds) running.clutter.add(kind)
    if (!kinds.includes('older-posts')) return
    for (const { content } of Object.values(platforms)) content.olderTitles.push(...OLDER_TITLES)
  }
  return { ...running, platforms, engines, clutterUp }
}
