import { isAbsolute } from 'node:path'
import { setImmediate } from 'node:timers/promises'
import { isRecord, isWhole } from '#bridge/shapes.ts'
import type { HttpFetch } from '../core/http.ts'
import { discardBody, readBody } from '../core/response-body.ts'
import { after, every, sleep } from '../core/timers.ts'
import type { LinkedLogin } from '../link/connection-info.ts'
import {
  atomicPackWrite,
  entryKey,
  PackArchive,
  sameContents,
  type PackEntries,
  type PackEntry,
} from './pack-archive.ts'
import type {
  PackBinding,
  PackHealth,
  PackItem,
  PackStoreHealth,
  PackStorePolicy,
  PageScripts,
} from './page-pack.ts'
import { ENVELOPE_MAX_BYTES, isPackHash, PACK_MAX_BYTES, packHash } from './page-pack-codec.ts'

const MAX_WAIT_MS = 3_000

export interface SignedPagePackStoreOptions<Contents extends object> {
  /** An absolute folder of the store's own. */
  root: string
  apiBase: string
  /** The vendor's public keys by key id. Without any the store only has the built-in scripts. */
  keys: Readonly<Record<string, string>>
  policy: PackStorePolicy<Contents>
  /** The login to download with; a packaged build that checks itself has none. */
  getSession?: () => LinkedLogin | undefined
  fetch: HttpFetch
  write?: typeof atomicPackWrite
  refreshMs?: number
  requestTimeoutMs?: number
}

interface Refresh {
  readonly session: LinkedLogin | undefined
  readonly ending: AbortController
}

/**
 * Keeps the page scripts that the service has published in place of the built-in ones. Every task
 * gets the scripts that are current when it begins, and finds exactly those again later.
 */
export class SignedPagePackStore<Contents extends object> {
  /** Whether there is a key to verify anything with. */
  readonly enabled: boolean
  /** The refresh under way, if any. */
  pending: Promise<boolean> | undefined

  private readonly options: SignedPagePackStoreOptions<Contents>
  private readonly archive: PackArchive
  private readonly loaded: Promise<void>
  private readonly restored = new Map<string, PageScripts<Contents>>()
  private entries: PackEntries = new Map()
  private blocked = false
  private disposed = false
  private refreshing: Refresh | undefined
  private lastRefresh: Pick<PackStoreHealth, 'lastRefreshAt' | 'lastRefreshStatus'> = {}
  private stopTimer: (() => void) | undefined

  constructor(options: SignedPagePackStoreOptions<Contents>) {
    const { root, keys, policy, write = atomicPackWrite } = options
    if (!isAbsolute(root)) throw new Error('网页适配包目录必须为绝对路径')
    this.options = options
    this.enabled = Object.keys(keys).length > 0
    this.archive = new PackArchive({ root, keys, policy, write })
    this.loaded = this.enabled ? this.load() : Promise.resolve()
  }

  /** Refreshes now and from time to time. */
  start(): void {
    const { refreshMs = 30 * 60_000 } = this.options
    if (!this.enabled || this.disposed || this.stopTimer) return
    this.stopTimer = every(refreshMs, () => void this.refresh())
    void this.refresh()
  }

  dispose(): void {
    this.disposed = true
    this.stopTimer?.()
    this.refreshing?.ending.abort()
  }

  /** Takes over what the service has published. True when that was something; never fails. */
  refresh(): Promise<boolean> {
    if (!this.enabled || this.disposed) return Promise.resolve(false)
    this.pending ??= this.runRefresh().finally(() => (this.pending = undefined))
    return this.pending
  }

  /** What is being downloaded for one login must not be kept under the next. */
  async sessionChanged(): Promise<void> {
    this.refreshing?.ending.abort()
    await this.pending
    if (this.options.getSession?.()) await this.refresh()
  }

  async health(): Promise<PackStoreHealth> {
    await this.loaded
    const { enabled, blocked, lastRefresh } = this
    const packs: PackHealth[] = []
    // One after another: read at once, a dozen packs of megabytes would hold up the host.
    for (const [platformKey, contract] of Object.entries(this.options.policy.contracts)) {
      packs.push(await this.packHealth(platformKey, contract))
    }
    return { enabled, blocked, ...lastRefresh, packs }
  }

  /** The scripts for a task that begins now. A slow or failing service never keeps it waiting. */
  async resolveForTask(
    platformKey: string,
    { waitMs = MAX_WAIT_MS }: { waitMs?: number } = {},
  ): Promise<PageScripts<Contents>> {
    const { contracts, builtin } = this.options.policy
    if (!Object.hasOwn(contracts, platformKey)) throw new Error('网页引擎或平台无效')
    await Promise.race([this.refresh(), sleep(Math.min(Math.max(waitMs, 0), MAX_WAIT_MS))])
    const entry = this.current(platformKey)
    if (!entry) return builtin(platformKey)
    if (entry.useBuiltin) return builtin(platformKey, entry.sequence)
    try {
      return await this.restore({ ...entry, source: 'pack' })
    } catch {
      return builtin(platformKey)
    }
  }

  /** Exactly the scripts that a task was bound to, whatever has been published since. */
  async restore(binding: PackBinding): Promise<PageScripts<Contents>> {
    const { policy } = this.options
    const { platformKey, sequence } = binding
    if (!this.accepts(binding)) throw new Error('任务脚本版本无效')
    if (binding.source === 'builtin') return policy.builtin(platformKey, sequence)
    const { contract, sha256, proof } = binding
    if (!this.enabled || !isPackHash(sha256) || !isPackHash(proof)) {
      throw new Error('任务脚本版本不可用')
    }

    const record = policy.binding(binding)
    const key = JSON.stringify(record)
    const known = this.restored.get(key)
    if (known) return known
    const { packs } = await this.archive.readManifest(proof, '任务脚本证明损坏')
    const item = packs.find(
      (signed) =>
        signed.platformKey === platformKey &&
        signed.contract === contract &&
        signed.sequence === sequence &&
        signed.sha256 === sha256,
    )
    if (!item) throw new Error('任务脚本证明不符')
    const bytes = await this.archive.readPack(sha256)
    if (!bytes) throw new Error('任务脚本版本不可用')
    const scripts = Object.freeze({ ...record, ...policy.readPackContents(bytes, item) })
    this.restored.set(key, scripts)
    return scripts
  }

  /** Fetches one file of the service's for the refresh under way. */
  protected async download(path: string, limit: number): Promise<Buffer> {
    const { apiBase, policy, getSession, fetch } = this.options
    const { session, ending } = this.currentRefresh()
    const folder = `/api/desktop/${policy.endpoint}/${getSession ? 'v2/' : ''}`
    const reply = await fetch(new URL(folder + path, apiBase).href, {
      headers: session && { Authorization: `Bearer ${session.token}`, 'X-VYR-Client': 'desktop' },
      signal: ending.signal,
    })
    if (!reply.ok || Number(reply.headers.get('content-length')) > limit) {
      await discardBody(reply)
      throw new Error('发布脚本包下载失败')
    }
    if (!reply.body) throw new Error('发布脚本包响应为空')
    const bytes = await readBody(reply, limit).catch((error: unknown) => {
      throw error instanceof RangeError ? new Error('发布脚本包响应过大', { cause: error }) : error
    })
    this.currentRefresh()
    return bytes
  }

  private async load(): Promise<void> {
    try {
      this.entries = await this.archive.load()
    } catch {
      // Starting over would let an old pack come back as a new one.
      this.blocked = true
    }
  }

  private async runRefresh(): Promise<boolean> {
    let lastRefreshStatus: PackStoreHealth['lastRefreshStatus'] = 'failed'
    try {
      const updated = await this.update()
      lastRefreshStatus = updated ? 'ok' : this.blocked ? 'cache-blocked' : 'no-manifest'
    } catch {
      // What was in force stays in force.
    }
    this.lastRefresh = { lastRefreshAt: new Date().toISOString(), lastRefreshStatus }
    return lastRefreshStatus === 'ok'
  }

  private async update(): Promise<boolean> {
    const { getSession, requestTimeoutMs = 15_000 } = this.options
    await this.loaded
    const session = getSession?.()
    if (this.blocked || this.disposed || (getSession && !session)) return false
    const ending = new AbortController()
    this.refreshing = { session, ending }
    const stopTimer = after(requestTimeoutMs, () => ending.abort())
    try {
      return await this.adopt()
    } finally {
      stopTimer()
      this.refreshing = undefined
    }
  }

  private async adopt(): Promise<boolean> {
    const { policy, keys } = this.options
    const envelope: unknown = JSON.parse(
      (await this.download('manifest', ENVELOPE_MAX_BYTES)).toString(),
    )
    if (!isRecord(envelope)) throw new Error('the reply is no envelope')
    const { manifest, signature } = envelope
    if (manifest === null) return false
    const { packs: items } = policy.verifyManifest(envelope, keys).manifest
    const proof = Buffer.from(JSON.stringify({ manifest, signature }))

    const entries = new Map(this.entries)
    const packs: Buffer[] = []
    for (const item of items) {
      if (item.contract !== policy.contracts[item.platformKey]) continue
      const committed = this.entries.get(entryKey(item))
      if (committed && !isSuccessor(item, committed)) throw new Error('网页适配包序号回退或重复')
      if (!item.useBuiltin && !(await this.archive.hasPack(item))) {
        const bytes = await this.download(`packs/${item.sha256}`, PACK_MAX_BYTES)
        // Putting megabytes together and reading them are two turns' work.
        await setImmediate()
        policy.validatePack(bytes, item)
        packs.push(bytes)
      }
      entries.set(entryKey(item), { ...item, proof: packHash(proof) })
    }
    await this.archive.commit({ entries, packs, proof }, () => void this.currentRefresh())
    this.entries = entries
    return true
  }

  /** Fails once the refresh was ended or its login is no longer the one to download with. */
  private currentRefresh(): Refresh {
    const { refreshing } = this
    refreshing?.ending.signal.throwIfAborted()
    if (!refreshing || this.options.getSession?.() !== refreshing.session) {
      throw new Error('脚本下载登录已变化')
    }
    return refreshing
  }

  private current(platformKey: string): PackEntry | undefined {
    const contract = this.options.policy.contracts[platformKey]
    return this.entries.get(`${platformKey}:${contract}`)
  }

  private accepts({ platformKey, contract, source, sequence }: PackBinding): boolean {
    const { contracts, acceptsBoundContract } = this.options.policy
    if (!Object.hasOwn(contracts, platformKey) || !isWhole(sequence, 0)) return false
    if (source === 'pack') return acceptsBoundContract(platformKey, contract)
    return source === 'builtin' && contract === contracts[platformKey]
  }

  private async packHealth(platformKey: string, contract: number): Promise<PackHealth> {
    const entry = this.current(platformKey)
    const sequence = entry?.sequence ?? 0
    if (!entry?.sha256) return { platformKey, contract, source: 'builtin', sequence }
    const { sha256 } = entry
    const createdAt = await this.archive.findCreationTime(sha256)
    return { platformKey, contract, source: 'pack', sequence, sha256, createdAt }
  }
}

/** A pack is followed by a newer one or, in a list that was signed anew, by itself. */
function isSuccessor(item: PackItem, committed: PackEntry): boolean {
  return (
    item.sequence > committed.sequence ||
    (item.sequence === committed.sequence && sameContents(item, committed))
  )
}
