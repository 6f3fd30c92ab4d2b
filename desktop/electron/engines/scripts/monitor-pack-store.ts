/*
 * Fits the general store of signed page packs to the monitor: the policy hands it the checks, the
 * contracts and the built-in scripts, and the base class does the rest. The one thing added is a
 * note, taken from each manifest download, of whether the service announces monitor packs. Health
 * is reported only while that note holds.
 */
import { isRecord } from '#bridge/shapes.ts'
import { MONITOR_PACK_KEYS } from '../../core/settings/public-keys.ts'
import type { PackStoreHealth, PackStorePolicy } from '../../packs/page-pack.ts'
import {
  SignedPagePackStore,
  type SignedPagePackStoreOptions,
} from '../../packs/signed-page-pack-store.ts'
import {
  MONITOR_PACK_KIND,
  readMonitorPack,
  verifyMonitorManifest,
} from './monitor-pack-contract.ts'
import {
  builtinMonitorScripts,
  isCurrentContract,
  MONITOR_PAGE_CONTRACTS,
  monitorScriptBinding,
  type MonitorPackContents,
} from './monitor-scripts.ts'

/**
 * Both reading slots hold the same function, so contents are checked in full against their item
 * whichever of the two is called.
 */
const POLICY: PackStorePolicy<MonitorPackContents> = {
  endpoint: 'monitor-packs',
  contracts: MONITOR_PAGE_CONTRACTS,
  acceptsBoundContract: isCurrentContract,
  verifyManifest: verifyMonitorManifest,
  validatePack: readMonitorPack,
  readPackContents: readMonitorPack,
  builtin: builtinMonitorScripts,
  binding: monitorScriptBinding,
}

type StoreOptions = SignedPagePackStoreOptions<MonitorPackContents>

export type MonitorPackStoreOptions = Omit<StoreOptions, 'policy' | 'keys'> &
  Partial<Pick<StoreOptions, 'keys'>>

/** The page scripts with which the vendor follows the engines' pages between two releases. */
export class MonitorPackStore extends SignedPagePackStore<MonitorPackContents> {
  private isAnnounced = false

  /**
   * The default also replaces keys that are passed as undefined.
   */
  constructor({ keys = MONITOR_PACK_KEYS, ...options }: MonitorPackStoreOptions) {
    super({ ...options, keys, policy: POLICY })
  }

  /** Nothing for a service that doesn't say it serves monitor packs. */
  async reportedHealth(): Promise<PackStoreHealth | undefined> {
    return this.isAnnounced ? this.health() : undefined
  }

  protected override async download(path: string, limit: number): Promise<Buffer> {
    // Downloads of single packs say nothing about the announcement and leave the flag alone.
    if (path !== 'manifest') return super.download(path, limit)
    try {
      const bytes = await super.download(path, limit)
      const envelope: unknown = JSON.parse(bytes.toString())
      this.isAnnounced =
        isRecord(envelope) && envelope.channel === MONITOR_PACK_KIND && envelope.protocol === 1
      return bytes
    } catch (error) {
      // Covers a failed download and a body that isn't JSON. The error goes on to the caller,
      // which must still see the refresh fail.
      this.isAnnounced = false
      throw error
    }
  }
}
