import { rename, rm } from 'node:fs/promises'
import { isAbsolute, join } from 'node:path'
import type { EngineKey } from '#bridge/platforms.ts'
import { isRecord, oneOf } from '#bridge/shapes.ts'
import { isFileBusy, readBounded, writeAtomic } from '../core/atomic-file.ts'
import { sha256 } from '../core/digest.ts'
import { KeyedChain } from '../core/keyed-chain.ts'
import { encryptionUsable, type StringEncryption } from '../core/string-encryption.ts'
import { sleep } from '../core/timers.ts'
import { engineId, nativeId } from '../engines/catalogue/engine-catalogue.ts'
import { engineState } from '../engines/catalogue/engine-state.ts'
import { engineFail } from '../engines/engine-failure.ts'
import type { SavedEngineLogin } from '../engines/logins/engine-login-types.ts'

const KINDS = ['engine', 'run', 'queue', 'control', 'recovery'] as const
export type MonitorRecordKind = (typeof KINDS)[number]

/** Of a record's JSON text, its envelope included. */
export const MAX_RECORD_BYTES = 6 * 1024 * 1024
const MAX_FILE_BYTES = 8 * 1024 * 1024
const BUSY_DELAYS_MS = [30, 60, 90, 120]

const MESSAGES = {
  MONITOR_STORE_INVALID: '监控记录标识无效',
  ENCRYPTION_UNAVAILABLE: '系统安全存储不可用，无法保存或读取监控记录',
  MONITOR_STORE_READ_FAILED: '无法读取本机监控记录',
  MONITOR_STORE_UNREADABLE: '本机监控记录无法解密，原文件已保留',
  MONITOR_STORE_TOO_LARGE: '监控记录过大',
  MONITOR_STORE_WRITE_FAILED: '无法保存本机监控记录，未继续执行',
  MONITOR_STORE_REMOVE_FAILED: '无法清除本机引擎记录',
} as const

const isKind = oneOf(KINDS)

/** By file, for the whole process: two stores on one folder keep the same order. */
const changes = new KeyedChain()

export interface MonitorStoreOptions {
  root: string
  encryption: StringEncryption
  /** Moves a finished file over the record. */
  rename?: (from: string, to: string) => Promise<void>
}

/** Every durable record of monitoring, encrypted and by owner. Their writers know what they mean. */
export class MonitorStore {
  private readonly options: MonitorStoreOptions

  constructor(options: MonitorStoreOptions) {
    if (!isAbsolute(options.root)) throw new Error('监控存储需要绝对路径')
    this.options = options
  }

  file(owner: string, kind: MonitorRecordKind, id: string): string {
    const isValid =
      nativeId(owner) && nativeId(id) && isKind(kind) && (kind !== 'engine' || engineId(id))
    if (!isValid) storeFail('MONITOR_STORE_INVALID')
    return join(this.options.root, sha256(owner), `${kind}-${sha256(id)}.bin`)
  }

  /** Null when there is no such record. Sees every write that was issued before it. */
  read(owner: string, kind: 'engine', id: EngineKey): Promise<SavedEngineLogin | null>
  read(owner: string, kind: MonitorRecordKind, id: string): Promise<unknown>
  async read(owner: string, kind: MonitorRecordKind, id: string): Promise<unknown> {
    this.demandEncryption()
    const path = this.file(owner, kind, id)
    if (changes.busy(path)) await changes.run(path, async () => {})
    const encrypted = await readBounded(path, MAX_FILE_BYTES).catch((error: unknown) =>
      storeFail(
        error instanceof RangeError ? 'MONITOR_STORE_UNREADABLE' : 'MONITOR_STORE_READ_FAILED',
      ),
    )
    if (!encrypted) return null
    try {
      const stored: unknown = JSON.parse(this.options.encryption.decryptString(encrypted))
      if (isRecord(stored) && stored.version === 1) {
        const isRequested = stored.owner === owner && stored.kind === kind && stored.id === id
        if (isRequested) return withValidLogin(kind, id, stored.value)
      }
    } catch {
      // However it is damaged, the file stays as it is.
    }
    storeFail('MONITOR_STORE_UNREADABLE')
  }

  /** Stores the value as it is at the call, and answers what was stored. */
  async write<Value>(
    owner: string,
    kind: MonitorRecordKind,
    id: string,
    given: Value,
  ): Promise<Value> {
    const path = this.file(owner, kind, id)
    const value = withValidLogin(kind, id, given)
    const text = JSON.stringify({ version: 1, owner, kind, id, value })
    if (Buffer.byteLength(text) > MAX_RECORD_BYTES) storeFail('MONITOR_STORE_TOO_LARGE')
    await changes.run(path, async () => {
      this.demandEncryption()
      try {
        const move = (temporary: string) => this.moveOver(temporary, path)
        await writeAtomic(path, this.options.encryption.encryptString(text), { move })
      } catch {
        storeFail('MONITOR_STORE_WRITE_FAILED')
      }
    })
    return value
  }

  /** Needs no encryption: a login can be forgotten even where it can't be read. */
  async remove(owner: string, kind: MonitorRecordKind, id: string): Promise<void> {
    const path = this.file(owner, kind, id)
    await changes
      .run(path, () => rm(path, { force: true }))
      .catch(() => storeFail('MONITOR_STORE_REMOVE_FAILED'))
  }

  private demandEncryption(): void {
    if (!encryptionUsable(this.options.encryption)) storeFail('ENCRYPTION_UNAVAILABLE')
  }

  /** On Windows a virus scanner may hold either file for a moment. */
  private async moveOver(temporary: string, path: string): Promise<void> {
    const move = this.options.rename ?? rename
    for (const delayMs of BUSY_DELAYS_MS) {
      try {
        return await move(temporary, path)
      } catch (error) {
        if (!isFileBusy(error)) throw error
        await sleep(delayMs)
      }
    }
    await move(temporary, path)
  }
}

function withValidLogin<Value>(kind: MonitorRecordKind, id: string, value: Value): Value {
  if (kind !== 'engine' || !engineId(id)) return value
  return { ...value, state: engineState(id, isRecord(value) ? value.state : undefined) }
}

function storeFail(code: keyof typeof MESSAGES): never {
  engineFail(code, MESSAGES[code])
}
