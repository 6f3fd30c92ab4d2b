import { PLATFORM_KEYS, type PlatformKey } from '#bridge/platforms.ts'
import { PlatformModel } from './platform-model.ts'
import { PLATFORM_SITES } from './platforms.ts'
import { startSites, type RunningSites } from './server.ts'

export interface AllSites extends RunningSites {
  platforms: Record<PlatformKey, PlatformModel>
}

/** Everything outside that the client talks to, for a test of the running client or the demo. */
export async function startAllSites({ clock = Date.now, logged = true } = {}): Promise<AllSites> {
  const platforms = Object.fromEntries(
    PLATFORM_KEYS.map((key) => [key, new PlatformModel(clock)]),
  ) as AllSites['platforms']
  const sites = PLATFORM_KEYS.map((key) => PLATFORM_SITES[key](platforms[key]))
  return { ...(await startSites(sites, { logged })), platforms }
}
