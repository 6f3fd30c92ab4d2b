import { readBounded, writeAtomic, type AtomicWriteOptions } from './atomic-file.ts'

/** The operating system's encryption, bound to the user's account on this computer. */
export interface StringEncryption {
  isEncryptionAvailable(): boolean
  /** Linux only: other systems have one way to encrypt. */
  getSelectedStorageBackend?(): string
  encryptString(text: string): Buffer
  decryptString(encrypted: Buffer): string
}

/** False also where the system would only store plain text under another name. */
export function encryptionUsable(encryption: StringEncryption): boolean {
  try {
    return (
      encryption.isEncryptionAvailable() &&
      encryption.getSelectedStorageBackend?.() !== 'basic_text'
    )
  } catch {
    return false
  }
}

export interface EncryptedFileOptions {
  encryption: {
    encryptString(text: string): Buffer | Promise<Buffer>
    decryptString(encrypted: Buffer): string | Promise<string>
  }
  /** The most that the encrypted file may hold, read or written. */
  limitBytes: number
}

/**
 * The JSON value of an encrypted file, or undefined when there is none. Anything unreadable throws: the
 * caller reports it and leaves the file as it is.
 */
export async function readEncrypted(
  path: string,
  { encryption, limitBytes }: EncryptedFileOptions,
): Promise<unknown> {
  const encrypted = await readBounded(path, limitBytes)
  return encrypted ? (JSON.parse(await encryption.decryptString(encrypted)) as unknown) : undefined
}

export async function writeEncrypted(
  path: string,
  value: unknown,
  { encryption, limitBytes }: EncryptedFileOptions,
  options?: AtomicWriteOptions,
): Promise<void> {
  const encrypted = await encryption.encryptString(JSON.stringify(value))
  // What is too large to be read back must not replace what can be read.
  if (encrypted.length > limitBytes) throw new EncryptedFileTooLarge()
  await writeAtomic(path, encrypted, options)
}

export class EncryptedFileTooLarge extends Error {
  constructor() {
    super('the record would exceed the size that can be read back')
  }
}
