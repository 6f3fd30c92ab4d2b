import { ENGINE_KEYS, PLATFORM_KEYS, type EngineKey, type PlatformKey } from '#bridge/platforms.ts'
import { EngineModel } from './engines/engine-model.ts'
import { ENGINE_SITES } from './engines/engine-sites.ts'
import { PlatformModel } from './platform-model.ts'
import { PLATFORM_SITES } from './platforms.ts'
import { startSites, type RunningSites } from './server.ts'

export interface AllSites extends RunningSites {
  platforms: Record<PlatformKey, PlatformModel>
  engines: Record<EngineKey, EngineModel>
}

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
  return { ...(await startSites(sites, { logged })), platforms, engines }
}
