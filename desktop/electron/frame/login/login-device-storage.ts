import { createCipheriv, createDecipheriv, randomBytes } from 'node:crypto'
import { join } from 'node:path'
import { UserFacingError } from '#bridge/user-facing-error.ts'
import { readBounded, writeAtomic } from '../../core/atomic-file.ts'
import { encryptionUsable, type StringEncryption } from '../../core/string-encryption.ts'

export interface LoginStorageCapability {
  supported: boolean
  backend: string | null
  reason: 'os-encryption-unavailable' | null
}

/**
 * Decides how this computer can keep its login registration. Linux without a keyring gets a key file
 * of our own, so that people there can sign in at all; it protects this one file and no other.
 */
function loginStorageCapability(
  encryption: StringEncryption,
  platform: NodeJS.Platform,
): LoginStorageCapability {
  if (encryptionUsable(encryption)) {
    const backend = encryption.getSelectedStorageBackend?.() || 'os'
    return { supported: true, backend, reason: null }
  }
  return platform === 'linux'
    ? { supported: true, backend: 'linux-file-aes', reason: null }
    : { supported: false, backend: null, reason: 'os-encryption-unavailable' }
}

function loginStorageUnsupportedMessage(_reason: LoginStorageCapability['reason']): string {
  return '本机加密服务不可用，请稍后重试'
}

export interface LoginDeviceStorage {
  readonly capability: LoginStorageCapability
  isEncryptionAvailable(): boolean
  getSelectedStorageBackend(): string | null
  encryptString(text: string): Promise<Buffer>
  decryptString(encrypted: Buffer): Promise<string>
}

export interface LoginDeviceStorageOptions {
  encryption: StringEncryption
  /** The user-data folder. */
  root: string
  platform: NodeJS.Platform
}

export function createLoginDeviceStorage({
  encryption,
  root,
  platform,
}: LoginDeviceStorageOptions): LoginDeviceStorage {
  if (!root) throw new Error('login device storage requires root')
  const capability = loginStorageCapability(encryption, platform)
  return {
    capability,
    isEncryptionAvailable: () => capability.supported,
    getSelectedStorageBackend: () => capability.backend,
    ...backendOf(capability, { encryption, root, platform }),
  }
}

type Backend = Pick<LoginDeviceStorage, 'encryptString' | 'decryptString'>

function backendOf(
  { supported, backend, reason }: LoginStorageCapability,
  { encryption, root, platform }: LoginDeviceStorageOptions,
): Backend {
  const keyFile = new KeyFileEncryption(join(root, 'login-device.key'))
  if (backend === 'linux-file-aes') return keyFile
  if (supported) {
    return {
      encryptString: async (text) => encryption.encryptString(text),
      // The file says how it is read: the keyring may have been locked when it was written.
      decryptString: async (encrypted) =>
        platform === 'linux' && isUnderKeyFile(encrypted)
          ? keyFile.decryptString(encrypted)
          : encryption.decryptString(encrypted),
    }
  }
  const refuse = async (): Promise<never> => {
    throw new UserFacingError('LOGIN_STORAGE_UNAVAILABLE', loginStorageUnsupportedMessage(reason))
  }
  return { encryptString: refuse, decryptString: refuse }
}

const MAGIC = Buffer.from('VYRLOGIN1', 'ascii')
const IV_BYTES = 12
const TAG_BYTES = 16
const HEAD_BYTES = MAGIC.length + IV_BYTES + TAG_BYTES
const KEY_BYTES = 32

function isUnderKeyFile(encrypted: Buffer): boolean {
  return encrypted.subarray(0, MAGIC.length).equals(MAGIC)
}

/** AES-256-GCM under a key file: the magic word, the vector, the tag, then the encrypted text. */
class KeyFileEncryption implements Backend {
  private readonly keyPath: string
  private key: Promise<Buffer> | undefined

  constructor(keyPath: string) {
    this.keyPath = keyPath
  }

  encryptString = async (text: string): Promise<Buffer> => {
    if (typeof text !== 'string') throw new TypeError('only a text can be encrypted')
    const iv = randomBytes(IV_BYTES)
    const cipher = createCipheriv('aes-256-gcm', await this.loadKey(), iv)
    const content = Buffer.concat([cipher.update(text, 'utf8'), cipher.final()])
    return Buffer.concat([MAGIC, iv, cipher.getAuthTag(), content])
  }

  decryptString = async (encrypted: Buffer): Promise<string> => {
    if (encrypted.length < HEAD_BYTES || !isUnderKeyFile(encrypted)) {
      throw new Error('this is no encrypted login registration')
    }
    const iv = encrypted.subarray(MAGIC.length, MAGIC.length + IV_BYTES)
    const decipher = createDecipheriv('aes-256-gcm', await this.loadKey(), iv, {
      authTagLength: TAG_BYTES,
    })
    decipher.setAuthTag(encrypted.subarray(MAGIC.length + IV_BYTES, HEAD_BYTES))
    const text = decipher.update(encrypted.subarray(HEAD_BYTES), undefined, 'utf8')
    return text + decipher.final('utf8')
  }

  private loadKey(): Promise<Buffer> {
    this.key ??= this.readOrMakeKey().catch((error: unknown) => {
      this.key = undefined
      throw error
    })
    return this.key
  }

  private async readOrMakeKey(): Promise<Buffer> {
    // A file of another length is no key of ours; what it once encrypted is lost either way.
    const stored = await readBounded(this.keyPath, 4096)
    if (stored?.length === KEY_BYTES) return stored
    const key = randomBytes(KEY_BYTES)
    await writeAtomic(this.keyPath, key)
    return key
  }
}
