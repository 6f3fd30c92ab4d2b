import { createPublicKey, verify } from 'node:crypto'
import { isRevision, isSha256 } from '#bridge/identifiers.ts'
import { hasOnlyKeys, isRecord, isText, isWhole } from '#bridge/shapes.ts'
import type { DesktopRelease } from '#bridge/update-channel.ts'
import type { ReleaseChannel } from './release-channels.ts'

export const MAX_INSTALLER_BYTES = 500 * 1024 * 1024

export interface ReleaseSignature {
  schema: 1
  algorithm: 'ed25519'
  keyId: string
  value: string
}

/** A release as somebody offers it. */
export type OfferedRelease = DesktopRelease & { signature?: unknown }
/** A release with the vendor's word for it. */
export type SignedRelease = DesktopRelease & { signature: ReleaseSignature }

const APP_ID = 'com.trenlo.vyr.desktop'
const VERSION = /^\d+\.\d+\.\d+(?:[-+][A-Za-z0-9.-]+)?$/u
const KEY_ID = /^[a-z0-9-]{1,80}$/u
const SIGNATURE_VALUE = /^[A-Za-z0-9+/]{86}==$/u

/** Throws for every record that the vendor has not signed, just so, for this very channel. */
export function verifyDesktopRelease(
  record: OfferedRelease,
  keys: Readonly<Record<string, string>>,
  channel: ReleaseChannel,
): SignedRelease {
  const release = desktopReleaseFields(record, channel)
  const signature = parseSignature(record.signature)
  const { keyId, value } = signature
  if (!Object.hasOwn(keys, keyId)) throw invalid()
  const key = createPublicKey(keys[keyId]!)
  const signed = desktopReleaseBytes(release, keyId, channel)
  if (
    key.asymmetricKeyType !== 'ed25519' ||
    !verify(null, signed, key, Buffer.from(value, 'base64'))
  ) {
    throw invalid()
  }
  return { ...release, signature }
}

/** The members of a record that are signed, in the order in which they are. */
function desktopReleaseFields(record: unknown, channel: ReleaseChannel): DesktopRelease {
  const release = findRelease(record, channel)
  if (!release || !VERSION.test(release.version) || release.publishedAt.length > 64) throw invalid()
  return release
}

/** The text that a release's signature covers: not a member more, fewer or elsewhere. */
function desktopReleaseBytes(
  release: DesktopRelease,
  keyId: string,
  { kind, platform }: ReleaseChannel,
): Buffer {
  if (!KEY_ID.test(keyId)) throw invalid()
  const { id, revision, version, publishedAt, sha256, bytes, url } = release
  return Buffer.from(
    JSON.stringify({
      schema: 1,
      kind,
      appId: APP_ID,
      platform,
      algorithm: 'ed25519',
      keyId,
      release: { id, revision, version, publishedAt, sha256, bytes, url },
    }),
  )
}

/** The release that a record describes, if it is one of the channel. Says nothing about its origin. */
export function findRelease(
  record: unknown,
  { downloadPath }: ReleaseChannel,
): DesktopRelease | undefined {
  if (!isRecord(record)) return undefined
  const { id, revision, version, publishedAt, sha256, bytes, url } = record
  const fits =
    isRevision(id) &&
    revision === id &&
    isText(version, 0, 80) &&
    typeof publishedAt === 'string' &&
    Number.isFinite(Date.parse(publishedAt)) &&
    isSha256(sha256) &&
    isWhole(bytes, 2, MAX_INSTALLER_BYTES) &&
    url === downloadPath(id)
  return fits ? { id, revision: id, version, publishedAt, sha256, bytes, url } : undefined
}

function parseSignature(signature: unknown): ReleaseSignature {
  if (!isRecord(signature)) throw invalid()
  const { schema, algorithm, keyId, value } = signature
  if (
    !hasOnlyKeys(signature, ['schema', 'algorithm', 'keyId', 'value']) ||
    schema !== 1 ||
    algorithm !== 'ed25519' ||
    typeof keyId !== 'string' ||
    typeof value !== 'string' ||
    !SIGNATURE_VALUE.test(value) ||
    // The last character holds spare bits; a second spelling of one signature is refused.
    Buffer.from(value, 'base64').toString('base64') !== value
  ) {
    throw invalid()
  }
  return { schema, algorithm, keyId, value }
}

function invalid(): Error {
  return new Error('DESKTOP_RELEASE_SIGNATURE_INVALID')
}
