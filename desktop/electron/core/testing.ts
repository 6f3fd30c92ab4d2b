import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, onTestFinished } from 'vitest'
import type { StringEncryption } from './string-encryption.ts'

/**
 * An empty folder for the running test. It goes after the `afterEach` hooks, and after whatever the
 * test has asked `onTestFinished` to end since.
 */
export function temporaryFolder(): string {
  return folderUntil(onTestFinished)
}

/** An empty folder that all tests of a file share. */
export function sharedTemporaryFolder(): string {
  return folderUntil(afterAll)
}

/** Lets a store keep its records as readable text. */
export const plainEncryption: StringEncryption = {
  isEncryptionAvailable: () => true,
  encryptString: (text) => Buffer.from(text),
  decryptString: (encrypted) => encrypted.toString(),
}

/** Turns each byte, so that no text stays readable. */
export const keyring: StringEncryption = {
  isEncryptionAvailable: () => true,
  getSelectedStorageBackend: () => 'gnome_libsecret',
  encryptString: (text) => turned(Buffer.from(text)),
  decryptString: (encrypted) => turned(encrypted).toString(),
}

function folderUntil(atEnd: (remove: () => void) => void): string {
  const folder = mkdtempSync(join(tmpdir(), 'vyr-test-'))
  // The last save may still be under way.
  atEnd(() => rmSync(folder, { recursive: true, force: true, maxRetries: 5 }))
  return folder
}

function turned(bytes: Uint8Array): Buffer {
  return Buffer.from(bytes.map((byte) => byte ^ 0xff))
}
