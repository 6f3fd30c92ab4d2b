import { randomUUID } from 'node:crypto'
import { isRevision, isSha256, isUuid4 } from '#bridge/identifiers.ts'
import { hasOnlyKeys, isRecord, isWhole, oneOf } from '#bridge/shapes.ts'
import {
  DOWNLOAD_CACHE_STATES,
  DOWNLOAD_STATUSES,
  type DesktopRelease,
  type DownloadCause,
  type DownloadRecord,
} from '#bridge/update-channel.ts'
import { MAX_INSTALLER_BYTES } from '../release/release-signature.ts'
import type { UpdateFolder } from '../update-folder.ts'

const FILE = 'download-history.json'
const LIMITS = { bytes: 1024 * 1024, rows: 1024 }
const SHOWN_ROWS = 20

export interface UpdateDownloadLogOptions {
  folder: UpdateFolder
  clock: () => number
}

/**
 * Remembers every attempt to get an installer, also over a crash. It holds a fixed vocabulary only:
 * never an address, a header or the words of an error.
 */
export class UpdateDownloadLog {
  /** Completes when the attempts of earlier runs are known. */
  readonly ready: Promise<void>

  private readonly options: UpdateDownloadLogOptions
  private records: DownloadRecord[] = []
  /** The file can't be read: it stays as it is, and nothing is downloaded unrecorded. */
  private blocked = false

  constructor(options: UpdateDownloadLogOptions) {
    this.options = options
    this.ready = this.restore()
  }

  /** All known attempts, oldest first. */
  get rows(): readonly DownloadRecord[] {
    return this.records
  }

  /** The latest attempts, newest first. */
  snapshot(): DownloadRecord[] {
    return this.records
      .slice(-SHOWN_ROWS)
      .toReversed()
      .map((record) => ({ ...record }))
  }

  /** Records a new attempt. The caller changes the row in place and saves it with `checkpoint`. */
  async begin(
    { revision, sha256, bytes }: DesktopRelease,
    cause: DownloadCause,
  ): Promise<DownloadRecord> {
    await this.ready
    const startedAt = this.time()
    const record: DownloadRecord = {
      id: randomUUID(),
      ...cause,
      revision,
      sha256,
      expectedBytes: bytes,
      startedAt,
      updatedAt: startedAt,
      status: 'verifying-cache',
      cache: 'checking',
      cachedBytes: 0,
      reusedBytes: 0,
      downloadedBytes: 0,
      requestCount: 0,
      rangeOffset: 0,
      measurementComplete: false,
    }
    if (!validDownloadRecord(record)) throw new Error('invalid-download-context')
    const records = [...this.records, record].slice(-LIMITS.rows)
    await this.save(records)
    this.records = records
    return record
  }

  async checkpoint(record: DownloadRecord): Promise<void> {
    record.updatedAt = this.time()
    await this.save(this.records)
  }

  private async restore(): Promise<void> {
    try {
      this.records = await this.options.folder.readList(FILE, LIMITS, validDownloadRecord)
    } catch {
      this.blocked = true
      return
    }
    const unfinished = this.records.filter(({ status }) => !isFinished(status))
    for (const record of unfinished) {
      record.status = 'interrupted'
      record.measurementComplete = false
      record.updatedAt = this.time()
    }
    // If this fails, the next attempt writes the same rows or fails too.
    if (unfinished.length > 0) await this.save(this.records).catch(() => {})
  }

  private async save(records: readonly DownloadRecord[]): Promise<void> {
    if (this.blocked) throw new Error('download-log-unavailable')
    await this.options.folder.writeList(FILE, records)
  }

  private time(): string {
    return new Date(this.options.clock()).toISOString()
  }
}

const isFinished = oneOf(['ready', 'failed', 'interrupted'])
const isStatus = oneOf(DOWNLOAD_STATUSES)
const isCacheState = oneOf(DOWNLOAD_CACHE_STATES)
const isTrigger = oneOf(['automatic', 'manual', 'remote'])

const KEYS = [
  'id',
  'trigger',
  'commandId',
  'revision',
  'sha256',
  'expectedBytes',
  'startedAt',
  'updatedAt',
  'status',
  'cache',
  'cachedBytes',
  'reusedBytes',
  'downloadedBytes',
  'requestCount',
  'httpStatus',
  'rangeOffset',
  'measurementComplete',
]

/** Whether a value is a row exactly as this log writes them. */
export function validDownloadRecord(value: unknown): value is DownloadRecord {
  if (!isRecord(value) || !hasOnlyKeys(value, KEYS)) return false
  const { trigger, commandId, expectedBytes, httpStatus } = value
  return (
    isUuid4(value.id) &&
    isTrigger(trigger) &&
    (trigger === 'remote' ? isUuid4(commandId) : commandId === undefined) &&
    isRevision(value.revision) &&
    isSha256(value.sha256) &&
    isWhole(expectedBytes, 2, MAX_INSTALLER_BYTES) &&
    isTime(value.startedAt) &&
    isTime(value.updatedAt) &&
    isStatus(value.status) &&
    isCacheState(value.cache) &&
    isCount(value.cachedBytes) &&
    isWhole(value.reusedBytes, 0, expectedBytes) &&
    isCount(value.downloadedBytes) &&
    isWhole(value.requestCount, 0, 1) &&
    (httpStatus === undefined || isWhole(httpStatus, 100, 599)) &&
    isWhole(value.rangeOffset, 0, expectedBytes) &&
    typeof value.measurementComplete === 'boolean'
  )
}

function isCount(value: unknown): boolean {
  return isWhole(value, 0, 1024 ** 3)
}

/** A time as `toISOString` writes it. */
function isTime(value: unknown): boolean {
  const parsed = typeof value === 'string' && value.length === 24 ? Date.parse(value) : NaN
  return Number.isFinite(parsed) && new Date(parsed).toISOString() === value
}
