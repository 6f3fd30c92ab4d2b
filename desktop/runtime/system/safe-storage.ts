/*
 * Encrypts strings with AES-256-GCM under a random key kept in a file of the user data folder.
 * Both directions fetch the key through `key`, which refuses while the app isn't ready or the
 * simulated keyring offers no encryption. The output is the mark, the IV, the authentication tag
 * and then the ciphertext, and decryption cuts it up by the same lengths.
 */
import { createCipheriv, createDecipheriv, randomBytes } from 'node:crypto'
import { existsSync, readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import type * as Electron from 'electron'
import { app } from '../app/app.ts'
import { settings } from '../settings.ts'

const MARK = Buffer.from('v11')
const IV_BYTES = 12
const TAG_BYTES = 16

let plainTextAllowed = false

/** Encrypts as with the system's key store, under a key that lies in the profile instead. */
export const safeStorage = {
  isEncryptionAvailable: () =>
    app.isReady() &&
    (settings.keyring === 'basic_text' ? plainTextAllowed : settings.keyring !== 'none'),

  getSelectedStorageBackend: () => {
    if (!app.isReady()) return 'unknown'
    return settings.keyring === 'basic_text' ? 'basic_text' : 'gnome_libsecret'
  },

  setUsePlainTextEncryption: (allowed: boolean) => {
    plainTextAllowed = allowed
  },

  encryptString: (text: string) => {
    // GCM must not reuse an IV under the same key, so each call draws a new one, and equal texts
    // give different results.
    const iv = randomBytes(IV_BYTES)
    const cipher = createCipheriv('aes-256-gcm', key('encrypting'), iv)
    const encrypted = Buffer.concat([cipher.update(text, 'utf8'), cipher.final()])
    return Buffer.concat([MARK, iv, cipher.getAuthTag(), encrypted])
  },

  decryptString: (encrypted: Buffer) => {
    const secret = key('decrypting')
    if (!encrypted.subarray(0, MARK.length).equals(MARK)) {
      throw new Error(
        'Error while decrypting the ciphertext provided to safeStorage.decryptString.',
      )
    }
    // The mark has 3 bytes, so the tag starts at 3 + 12 = 15 and the ciphertext at 15 + 16 = 31.
    const tagStart = MARK.length + IV_BYTES
    const textStart = tagStart + TAG_BYTES
    const decipher = createDecipheriv(
      'aes-256-gcm',
      secret,
      encrypted.subarray(MARK.length, tagStart),
    )
    // `final` checks this tag and throws if the key or the data differ, so it has to be set
    // before.
    decipher.setAuthTag(encrypted.subarray(tagStart, textStart))
    return (
      decipher.update(encrypted.subarray(textStart), undefined, 'utf8') + decipher.final('utf8')
    )
  },

  isAsyncEncryptionAvailable: async () => safeStorage.isEncryptionAvailable(),
  encryptStringAsync: async (text: string) => safeStorage.encryptString(text),
  decryptStringAsync: async (encrypted: Buffer) => ({
    shouldReEncrypt: false,
    result: safeStorage.decryptString(encrypted),
  }),
} satisfies Electron.SafeStorage as Electron.SafeStorage

function key(action: string): Buffer {
  if (!safeStorage.isEncryptionAvailable()) {
    throw new Error(`Error while ${action}: encryption is not available.`)
  }
  const file = join(app.getPath('userData'), 'system-keyring')
  // The key is created on first use; `wx` makes the write fail rather than replace an existing
  // file, since text encrypted earlier can be read only with the old key.
  if (!existsSync(file)) writeFileSync(file, randomBytes(32), { mode: 0o600, flag: 'wx' })
  return readFileSync(file)
}
