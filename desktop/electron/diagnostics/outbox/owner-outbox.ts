import { join } from 'node:path'
import { sha256 } from '../../core/digest.ts'
import { KeyedChain } from '../../core/keyed-chain.ts'
import {
  encryptionUsable,
  readEncrypted,
  writeEncrypted,
  type StringEncryption,
} from '../../core/string-encryption.ts'
import type { DetailFilters } from '../events/diagnostic-details.ts'
import {
  MAX_PENDING,
  MAX_SEEN,
  parseOutbox,
  storedOutbox,
  type DeliveryHealth,
  type OutboxItem,
  type SeenEvent,
} from './outbox-file.ts'

const LIFETIME_MS = 7 * 24 * 60 * 60 * 1000
const FILE_LIMIT_BYTES = 1024 * 1024

export interface OwnerOutboxOptions {
  ownerId: string
  /** Without a folder, or without encryption, the outbox is kept in memory only. */
  folder: string | undefined
  encryption: StringEncryption
  detailFilters: DetailFilters
  clock: () => number
}

/**
 * The reports of one signed-in user that wait to be sent. A file that can't be read or written never
 * stands in their way: the outbox goes on in memory and tells so in its health.
 */
export class OwnerOutbox {
  readonly ownerId: string
  health: DeliveryHealth = {}

  private readonly options: OwnerOutboxOptions
  private pending: OutboxItem[] = []
  private seen: SeenEvent[] = []
  private readonly changes = new KeyedChain()
  private saveFailed = false

  constructor(options: OwnerOutboxOptions) {
    this.ownerId = options.ownerId
    this.options = options
    // The first change of all, so that nothing is added before the stored reports are here.
    void this.change(() => this.load())
  }

  /** Whether waiting reports would outlast the host. */
  get durable(): boolean {
    return this.storable && !this.saveFailed
  }

  /** The waiting reports that are still worth sending, oldest first. */
  waiting(): readonly OutboxItem[] {
    this.prune()
    return this.pending
  }

  /** Waits for every change that has begun. */
  async settled(): Promise<void> {
    await this.change(async () => {})
  }

  /** Adds what `create` answers, unless an event with the same key waits or was sent before. */
  async add(key: string, create: () => Promise<OutboxItem | undefined>): Promise<void> {
    await this.change(async () => {
      this.prune()
      if ([...this.pending, ...this.seen].some((event) => event.key === key)) return
      const item = await create()
      if (!item) return
      this.pending.push(item)
      await this.store()
    })
  }

  /** The service has the report. From now on it must never be posted again. */
  async acknowledge(item: OutboxItem, reportId: string): Promise<void> {
    await this.change(async () => {
      item.reportId = reportId
      await this.store()
    })
  }

  /** Lets the others go first. */
  async postpone(item: OutboxItem): Promise<void> {
    await this.change(async () => {
      if (!this.take(item)) return
      this.pending.push(item)
      await this.store()
    })
  }

  async complete(item: OutboxItem): Promise<void> {
    await this.change(async () => {
      this.take(item)
      this.seen.push({ key: item.key, time: this.options.clock() })
      await this.store()
    })
  }

  /** Stores what has changed in `health`. */
  async save(): Promise<void> {
    await this.change(() => this.store())
  }

  private async store(): Promise<void> {
    this.prune()
    if (!this.storable) return
    const { ownerId, pending, seen, health } = this
    const content = storedOutbox(ownerId, { pending, seen, health })
    try {
      await writeEncrypted(this.path, content, this.fileOptions)
      this.saveFailed = false
    } catch {
      this.saveFailed = true
    }
  }

  private async load(): Promise<void> {
    if (!this.storable) return
    const { ownerId, clock, detailFilters } = this.options
    try {
      const stored = await readEncrypted(this.path, this.fileOptions)
      const content = parseOutbox(stored, ownerId, clock(), detailFilters)
      if (content) Object.assign(this, content)
    } catch {
      // The next save replaces it.
    }
  }

  private take(item: OutboxItem): boolean {
    const place = this.pending.indexOf(item)
    if (place >= 0) this.pending.splice(place, 1)
    return place >= 0
  }

  private prune(): void {
    const oldest = this.options.clock() - LIFETIME_MS
    this.pending = this.pending
      .filter(({ collectedAt }) => Date.parse(collectedAt) > oldest)
      .slice(-MAX_PENDING)
    this.seen = this.seen.filter(({ time }) => time > oldest).slice(-MAX_SEEN)
  }

  private change(work: () => Promise<void>): Promise<void> {
    return this.changes.run(this.ownerId, work)
  }

  private get storable(): boolean {
    return this.options.folder !== undefined && encryptionUsable(this.options.encryption)
  }

  private get path(): string {
    return join(this.options.folder!, `${sha256(this.ownerId)}.bin`)
  }

  private get fileOptions() {
    return { encryption: this.options.encryption, limitBytes: FILE_LIMIT_BYTES }
  }
}
