import { rm, stat } from 'node:fs/promises'
import { join } from 'node:path'
import { setImmediate } from 'node:timers/promises'
import { isRecord } from '#bridge/shapes.ts'
import { readBounded, writeAtomic } from '../../core/atomic-file.ts'
import { sha256 } from '../../core/digest.ts'
import { encryptionUsable, type StringEncryption } from '../../core/string-encryption.ts'
import { BUNDLE_LIFETIME_MS, pruneBundleFolder } from './bundle-folder.ts'
import { BUNDLE_PART_CHARS } from './bundle-limits.ts'
import { bundleTransfer, parseBundleTransfer, type BundleTransfer } from './bundle-transfer.ts'
import { jsonText } from './json-text.ts'
import type { PageFailureBundle } from './page-bundle.ts'

const MEMORY_LIMIT_CHARS = 32 * 1024 * 1024
const FILE_LIMIT_BYTES = 7 * 1024 * 1024

export interface DiagnosticBundleCacheOptions {
  /** Without a folder, or without encryption, bundles are kept in memory only. */
  folder: string | undefined
  encryption: StringEncryption
  clock?: () => number
}

/**
 * Keeps the page bundles of reports that wait to be sent, encrypted and each under its owner and
 * report. They lie in parts, since encrypting a large text at once would hold up the host. Whoever puts
 * a bundle in never hears of a full disk: the copy in memory may still last.
 */
export class DiagnosticBundleCache {
  private readonly folder: string | undefined
  private readonly encryption: StringEncryption
  private readonly clock: () => number
  private readonly copies = new Map<string, { text: string; storedAt: number }>()
  private copiedChars = 0

  constructor({ folder, encryption, clock = Date.now }: DiagnosticBundleCacheOptions) {
    this.folder = folder && join(folder, 'page-bundles')
    this.encryption = encryption
    this.clock = clock
  }

  /** Whether what was stored can be read at present, so that what is missing is missing for good. */
  get readable(): boolean {
    return this.folder !== undefined && encryptionUsable(this.encryption)
  }

  async put(ownerId: string, id: string, bundle: PageFailureBundle): Promise<void> {
    for (const [index, data] of bundle.data.entries()) {
      await this.write(partKey(ownerId, id, index), { data })
    }
    // Last, so that what it promises is there.
    await this.write(entryKey(ownerId, id), { ...bundleTransfer(bundle), chunked: true })
    if (this.folder) await pruneBundleFolder(this.folder, this.clock()).catch(() => {})
  }

  async get(ownerId: string, id: string): Promise<BundleTransfer | null> {
    const entry = await this.read(entryKey(ownerId, id))
    return parseBundleTransfer(isWholeBundle(entry) ? wholeTransfer(entry) : entry)
  }

  async part(ownerId: string, id: string, index: number): Promise<string | null> {
    const entry = await this.read(partKey(ownerId, id, index))
    if (hasData(entry)) return entry.data
    const whole = await this.read(entryKey(ownerId, id))
    const start = index * BUNDLE_PART_CHARS
    return isWholeBundle(whole) ? whole.data.slice(start, start + BUNDLE_PART_CHARS) : null
  }

  async remove(ownerId: string, id: string): Promise<void> {
    const bundle = await this.get(ownerId, id)
    for (let index = 0; index < (bundle?.partCount ?? 0); index++) {
      await this.delete(partKey(ownerId, id, index))
    }
    await this.delete(entryKey(ownerId, id))
  }

  private async write(key: string, entry: object): Promise<void> {
    const text = await jsonText(entry)
    this.remember(key, text)
    if (!this.readable) return
    try {
      const encrypted = this.encryption.encryptString(text)
      await setImmediate()
      await writeAtomic(this.path(key), encrypted)
    } catch {
      // The copy in memory has to do.
    }
  }

  private async read(key: string): Promise<unknown> {
    try {
      const text = this.recall(key) ?? (await this.readFile(key))
      return text === undefined ? undefined : (JSON.parse(text) as unknown)
    } catch {
      return undefined
    }
  }

  private async readFile(key: string): Promise<string | undefined> {
    if (!this.readable) return undefined
    const path = this.path(key)
    const { mtimeMs } = await stat(path)
    const encrypted = this.expired(mtimeMs) ? null : await readBounded(path, FILE_LIMIT_BYTES)
    if (!encrypted) return undefined
    const text = this.encryption.decryptString(encrypted)
    await setImmediate()
    return text
  }

  private async delete(key: string): Promise<void> {
    this.forget(key)
    if (this.folder) await rm(this.path(key), { force: true }).catch(() => {})
  }

  private remember(key: string, text: string): void {
    this.forget(key)
    this.copies.set(key, { text, storedAt: this.clock() })
    this.copiedChars += text.length
    for (const [oldest, { storedAt }] of this.copies) {
      if (this.copiedChars > MEMORY_LIMIT_CHARS || this.expired(storedAt)) this.forget(oldest)
    }
  }

  private recall(key: string): string | undefined {
    const copy = this.copies.get(key)
    if (copy && this.expired(copy.storedAt)) this.forget(key)
    return this.copies.get(key)?.text
  }

  private forget(key: string): void {
    this.copiedChars -= this.copies.get(key)?.text.length ?? 0
    this.copies.delete(key)
  }

  private expired(since: number): boolean {
    return this.clock() - since > BUNDLE_LIFETIME_MS
  }

  private path(key: string): string {
    return join(this.folder!, `${key}.bin`)
  }
}

function entryKey(ownerId: string, id: string): string {
  return sha256(`${ownerId}:${id}`)
}

function partKey(ownerId: string, id: string, index: number): string {
  return entryKey(ownerId, `${id}:${index}`)
}

function hasData(entry: unknown): entry is { data: string } {
  return isRecord(entry) && typeof entry.data === 'string'
}

/** Earlier clients kept small bundles in one piece. */
function isWholeBundle(entry: unknown): entry is { schema: 1; data: string } {
  return hasData(entry) && (entry as Record<string, unknown>).schema === 1
}

function wholeTransfer({ data, ...bundle }: { data: string }): object {
  const partCount = Math.ceil(data.length / BUNDLE_PART_CHARS)
  return { ...bundle, encodedBytes: data.length, partCount, chunked: true }
}
