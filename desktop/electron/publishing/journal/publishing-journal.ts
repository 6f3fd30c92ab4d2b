import { isAbsolute, join, sep } from 'node:path'
import { isPublishId } from '#bridge/identifiers.ts'
import { UNLISTED_PLATFORMS } from '#bridge/platform-abilities.ts'
import { isRecord, oneOf } from '#bridge/shapes.ts'
import { sha256 } from '../../core/digest.ts'
import { membersOf } from '../../core/foreign-data.ts'
import { KeyedChain } from '../../core/keyed-chain.ts'
import { encryptionUsable, type StringEncryption } from '../../core/string-encryption.ts'
import { publishFail } from '../publishing-error.ts'
import { checkJournalRecord } from './journal-check.ts'
import {
  changeTime,
  isRegularFile,
  listNames,
  readRecordFile,
  writeRecordFile,
} from './journal-files.ts'
import type {
  JournalStamp,
  PublishingJournalRecord,
  ReadReceiptCheckpoint,
} from './journal-record.ts'

export interface PublishingJournalOptions {
  root: string
  encryption: StringEncryption
  /** Without it no record may hold a receipt checkpoint. */
  readCheckpoint?: ReadReceiptCheckpoint
}

const TEXT_LIMIT_BYTES = 6 * 1024 * 1024
const isUnlisted = oneOf(UNLISTED_PLATFORMS)
const MAX_LOCAL_TASKS = 5000
const PROBES_AT_ONCE = 32
const MAX_SCOPE_HASHES = 64
const RECORD_NAME = /^[0-9a-f]{64}\.bin$/u

/** What an owner's folder holds, for as long as neither we nor others have changed it. */
interface FolderListing {
  writesBegun: number
  changedAt: number
  names: ReadonlySet<string>
  /** The digests of the first records. */
  scope: readonly string[]
}

/** By path, shared by all journals of this process. */
const recordChains = new KeyedChain()

/**
 * One encrypted record for each owner and task: all that publishing remembers across a crash. Nothing
 * is ever deleted, and what can't be read stays as it is. Other stores keep single records of their
 * own kind in a journal under another root.
 */
export class PublishingJournal<
  Entry extends JournalStamp & { deviceId: string } = PublishingJournalRecord,
> {
  private readonly options: PublishingJournalOptions
  private readonly writes = new Set<Promise<unknown>>()
  private writesBegun = 0
  private readonly listings = new Map<string, FolderListing>()
  private readonly revisions = new Map<string, number>()
  /** By owner: the task of each post. */
  private readonly receipts = new Map<string, Promise<Map<string, string>>>()
  /** Stays set until the host restarts: the disk no longer tells all that has happened. */
  private hasLostWrite = false

  constructor(options: PublishingJournalOptions) {
    if (!isAbsolute(options.root)) throw new Error('发布日志目录必须为绝对路径')
    this.options = options
  }

  file(ownerId: string, taskId: string): string {
    return join(this.folder(ownerId), recordName(taskId))
  }

  /** Throws unless the system really encrypts. */
  encryption(): void {
    if (encryptionUsable(this.options.encryption)) return
    publishFail('ENCRYPTION_UNAVAILABLE', '系统安全存储不可用，无法继续本机发布')
  }

  /** Runs work on a record once all earlier work on it has settled. Not re-entrant. */
  async serial<T>(ownerId: string, taskId: string, work: () => Promise<T>): Promise<T> {
    return recordChains.run(this.file(ownerId, taskId), work)
  }

  async read(ownerId: string, taskId: string): Promise<Entry | null> {
    this.encryption()
    const path = this.file(ownerId, taskId)
    try {
      const encrypted = await readRecordFile(path)
      return encrypted && this.decode(encrypted, ownerId, taskId)
    } catch (error) {
      if (isRecord(error) && error.syscall)
        publishFail('JOURNAL_READ_FAILED', '无法读取本机发布记录')
      return publishFail(
        'JOURNAL_UNREADABLE',
        '本机发布记录无法解密，已保留原文件；请先核对平台结果',
      )
    }
  }

  /** Answers the record as it was written, once it is on the disk. */
  async write(
    ownerId: string,
    taskId: string,
    value: Omit<Entry, keyof JournalStamp>,
  ): Promise<Entry> {
    this.writesBegun += 1
    const write = this.store({ ...value, version: 1, ownerId, taskId } as Entry)
    this.writes.add(write)
    try {
      return await write
    } catch (error) {
      this.hasLostWrite = true
      throw error
    } finally {
      this.writes.delete(write)
      this.revisions.set(`${ownerId}/${taskId}`, this.revision(ownerId, taskId) + 1)
    }
  }

  /** The task whose post has this address. The first question reads the owner's whole history. */
  async taskOfReceipt(ownerId: string, url: string): Promise<string | undefined> {
    const receipts = this.receipts.get(ownerId) ?? this.readReceipts(ownerId)
    this.receipts.set(ownerId, receipts)
    try {
      return (await receipts).get(url)
    } catch {
      this.receipts.delete(ownerId)
      return publishFail('JOURNAL_READ_FAILED', '无法读取本机发布记录')
    }
  }

  /** Rises whenever a write of the record has ended. While it stands, reading again tells nothing new. */
  revision(ownerId: string, taskId: string): number {
    return this.revisions.get(`${ownerId}/${taskId}`) ?? 0
  }

  /** Completes when all work on this journal has settled, and fails if any write was ever lost. */
  async drain(): Promise<void> {
    await recordChains.drain(join(this.options.root, sep))
    await Promise.allSettled(this.writes)
    if (this.hasLostWrite) publishFail('JOURNAL_WRITE_FAILED', '发布记录未完整保存，更新安装已停止')
  }

  /** Those of the tasks that have a record here. Nothing is decrypted for it. */
  async localTasks(ownerId: string, taskIds: readonly string[]): Promise<string[]> {
    if (taskIds.length > MAX_LOCAL_TASKS || !taskIds.every(isPublishId)) {
      publishFail('INVALID_REQUEST', '任务列表无效')
    }
    const folder = this.folder(ownerId)
    let candidates = [...new Set(taskIds)]
    if (candidates.length > PROBES_AT_ONCE) {
      const names = await listNames(folder).catch(() => undefined)
      // The first is probed in any case, so that a folder which can only be listed fails.
      candidates = candidates.filter((id, index) => !names || !index || names.has(recordName(id)))
    }
    const found: string[] = []
    for (let start = 0; start < candidates.length; start += PROBES_AT_ONCE) {
      const batch = candidates.slice(start, start + PROBES_AT_ONCE)
      const exists = await Promise.all(
        batch.map((id) => isRegularFile(join(folder, recordName(id)))),
      ).catch(() => publishFail('JOURNAL_READ_FAILED', '本机历史记录暂时无法读取'))
      found.push(...batch.filter((_id, index) => exists[index]))
    }
    return found
  }

  /** For one scan of the queue: a test that is true only for a task that surely has no record. */
  async absenceSnapshot(ownerId: string, probeId: string): Promise<(taskId: string) => boolean> {
    const { names, unchanged } = await this.survey(ownerId, probeId)
    return (taskId) => unchanged() && !names.has(recordName(taskId))
  }

  /** The digests of the owner's first records, and a test that nothing was written since. */
  async queueReadScope(ownerId: string): Promise<{ hashes: string[]; unchanged: () => boolean }> {
    const { scope, unchanged } = await this.survey(ownerId, 'queue-read-scope-probe')
    return { hashes: [...scope], unchanged }
  }

  private async survey(ownerId: string, probeId: string) {
    this.encryption()
    const { writesBegun } = this
    // A write that is under way now may land after the listing and end before the test.
    const wasQuiet = this.writes.size === 0
    const { names, scope } = await this.list(ownerId)
    // A folder that may be listed but not entered must fail here, and not pass as empty.
    await isRegularFile(this.file(ownerId, probeId))
    const unchanged = (): boolean => {
      this.encryption()
      return wasQuiet && this.writesBegun === writesBegun && !this.hasLostWrite
    }
    return { names, scope, unchanged }
  }

  /** The queue asks every few seconds, and a long history has thousands of names. */
  private async list(ownerId: string): Promise<FolderListing> {
    const folder = this.folder(ownerId)
    const { writesBegun } = this
    const wasQuiet = this.writes.size === 0
    const changedAt = await changeTime(folder)
    const known = this.listings.get(ownerId)
    if (known?.writesBegun === writesBegun && known.changedAt === changedAt) return known
    const names = await listNames(folder)
    const digests = [...names]
      .filter((name) => RECORD_NAME.test(name))
      .map((name) => name.slice(0, -'.bin'.length))
    const scope = digests.toSorted().slice(0, MAX_SCOPE_HASHES)
    const listing = { writesBegun, changedAt, names, scope }
    // What a write under way will bring may be missing. One that begins meanwhile outdates the listing.
    if (wasQuiet) this.listings.set(ownerId, listing)
    return listing
  }

  private async readReceipts(ownerId: string): Promise<Map<string, string>> {
    const receipts = new Map<string, string>()
    const folder = this.folder(ownerId)
    for (const name of await listNames(folder)) {
      try {
        const encrypted = await readRecordFile(join(folder, name))
        const text = encrypted && this.options.encryption.decryptString(encrypted)
        noteReceipt(receipts, JSON.parse(text ?? 'null'))
      } catch {
        // What can't be read is reported to whoever asks for that task.
      }
    }
    return receipts
  }

  private folder(ownerId: string): string {
    return join(this.options.root, digestOfId(ownerId))
  }

  private decode(encrypted: Buffer, ownerId: string, taskId: string): Entry {
    const value: unknown = JSON.parse(this.options.encryption.decryptString(encrypted))
    // A file copied under another name or into another folder belongs to nobody.
    const isOwn = isRecord(value) && value.ownerId === ownerId && value.taskId === taskId
    if (!isOwn || value.version !== 1 || !isPublishId(value.deviceId)) {
      throw new Error('the file holds no record of this task')
    }
    return this.check(value)
  }

  private async store(entry: Entry): Promise<Entry> {
    this.encryption()
    const path = this.file(entry.ownerId, entry.taskId)
    if (!isPublishId(entry.deviceId)) publishFail('INVALID_REQUEST', '设备标识无效')
    const text = JSON.stringify(this.check(entry))
    if (Buffer.byteLength(text) > TEXT_LIMIT_BYTES) {
      publishFail('JOURNAL_TOO_LARGE', '文章过大，无法保存本机发布记录')
    }
    try {
      await writeRecordFile(path, this.options.encryption.encryptString(text))
    } catch {
      publishFail('JOURNAL_WRITE_FAILED', '保存本机发布记录失败，未继续执行平台操作')
    }
    const receipts = this.receipts.get(entry.ownerId)
    // Whoever asked for them learns of a failure.
    receipts?.then((known) => noteReceipt(known, entry)).catch(() => {})
    return entry
  }

  /** The records of other stores have none of the checked members, and pass. */
  private check(entry: object): Entry {
    const { readCheckpoint = () => null } = this.options
    checkJournalRecord(entry as PublishingJournalRecord, readCheckpoint)
    return entry as Entry
  }
}

function noteReceipt(receipts: Map<string, string>, record: unknown): void {
  const { taskId, originalTaskId = taskId, receipt, receiptCheckpoint } = membersOf(record)
  // Where no list tells of a post, only this names one that is still under review.
  const { platformKey, url: submitted } = membersOf(receiptCheckpoint)
  const { url = isUnlisted(platformKey) ? submitted : undefined } = membersOf(receipt)
  if (typeof url === 'string' && typeof originalTaskId === 'string') {
    receipts.set(url, originalTaskId)
  }
}

function recordName(taskId: string): string {
  return `${digestOfId(taskId)}.bin`
}

function digestOfId(id: string): string {
  if (!isPublishId(id)) publishFail('INVALID_REQUEST', '发布任务标识无效')
  return sha256(id)
}
