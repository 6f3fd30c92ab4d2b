import { toBase64, utf8, type Bytes } from './bytes.ts'

type Key = Parameters<typeof crypto.subtle.exportKey>[1]
type KeyPair = Record<'privateKey' | 'publicKey', Key>

/**
 * Signs what clients install or run. Every key is made on its first use and never stored, so a
 * client accepts the signatures only where a test hands it the public half.
 */
export class TestSigner {
  private readonly keys = new Map<string, Promise<KeyPair>>()

  /** The Ed25519 signature of the content, in base64. */
  async sign(keyId: string, content: string | Bytes): Promise<string> {
    const { privateKey } = await this.key(keyId)
    const bytes = typeof content === 'string' ? utf8(content) : content
    return toBase64(new Uint8Array(await crypto.subtle.sign('Ed25519', privateKey, bytes)))
  }

  /** The public key as the PEM text that a client's key table holds. */
  async publicKey(keyId: string): Promise<string> {
    const { publicKey } = await this.key(keyId)
    const encoded = toBase64(new Uint8Array(await crypto.subtle.exportKey('spki', publicKey)))
    return `-----BEGIN PUBLIC KEY-----\n${encoded}\n-----END PUBLIC KEY-----\n`
  }

  private key(keyId: string): Promise<KeyPair> {
    let key = this.keys.get(keyId)
    if (!key) {
      key = crypto.subtle.generateKey('Ed25519', true, ['sign', 'verify']) as Promise<KeyPair>
      this.keys.set(keyId, key)
    }
    return key
  }
}
