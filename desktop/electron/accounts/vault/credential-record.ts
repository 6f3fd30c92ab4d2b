import { isAccountId, isSha256 } from '#bridge/identifiers.ts'
import { hasOnlyKeys, isRecord } from '#bridge/shapes.ts'
import { sha256 } from '../../core/digest.ts'
import { isInstant } from '../../core/foreign-data.ts'
import { usesProviderAccountIdentity } from './account-identity.ts'
import type { BrowserCookie } from '../outside-windows/browser-cookie.ts'
import { CONTROL, parseCookies } from './credential-cookies.ts'
import { vaultFailure } from './credential-failures.ts'

/** The login of one platform account. It never leaves the host. */
export interface CredentialRecord {
  version: 1
  ownerId: string
  accountId: string
  platformKey: string
  accountName: string
  cookies: BrowserCookie[]
  /** When the account was bound or renamed: publishing holds a task to this binding. */
  savedAt: string
  /** When the login was last seen accepted. */
  verifiedAt: string
  /** The media account, where the platform's server or page named it. */
  providerIdentity?: string
  /** Present until the service has confirmed this binding. */
  pendingSync?: PendingSync
}

export interface PendingSync {
  id: string
  /** The service's row that this save signs in again. */
  rowId?: string
  /** The row and the local account that this binding replaces. Both or none, and never with `rowId`. */
  replaceRowId?: string
  replaceAccountId?: string
}

/** Proves the account of a login that was stored before identities were kept. */
export interface LegacyIdentityProof {
  /** The `savedAt` of the record that it was made for. */
  expectedSavedAt: string
  providerIdentity: string
}

/** Names one state of a stored login: it changes with the binding, every check and every cookie. */
export function credentialSessionRevision({
  savedAt,
  verifiedAt,
  cookies,
}: Pick<CredentialRecord, 'savedAt' | 'verifiedAt' | 'cookies'>): string {
  return sha256(JSON.stringify([savedAt, verifiedAt, cookies]))
}

/**
 * A decrypted record, returned as it was stored: members that another version of the client has
 * written must outlast the next save. Throws for anything else.
 */
export function parseCredentialRecord(value: unknown): CredentialRecord {
  if (!isRecord(value) || value.version !== 1) throw new Error('this is no credential record')
  parseId(value.ownerId)
  parseId(value.accountId)
  parseId(value.platformKey)
  parseAccountName(value.accountName)
  parseCookies(value.cookies)
  if (value.pendingSync !== undefined) parsePendingSync(value.pendingSync)
  if (!isInstant(value.savedAt) || !isInstant(value.verifiedAt)) {
    throw new Error('the record lacks one of its times')
  }
  return value as unknown as CredentialRecord
}

export function parseId(value: unknown): string {
  if (isAccountId(value)) return value
  throw vaultFailure('invalidId')
}

/** The name without the white space around it. */
export function parseAccountName(value: unknown): string {
  const name = typeof value === 'string' && !CONTROL.test(value) ? value.trim() : ''
  if (name.length >= 1 && name.length <= 100) return name
  throw vaultFailure('invalidName')
}

export function parseVerifiedAt(value: unknown): string {
  if (isInstant(value)) return value
  throw vaultFailure('invalidVerification')
}

export function parseProviderIdentity(platform: string, value: unknown): string {
  if (usesProviderAccountIdentity(platform) && isSha256(value)) return value
  throw vaultFailure('invalidIdentity')
}

export function parseLegacyIdentityProof(platform: string, value: unknown): LegacyIdentityProof {
  const known = ['expectedSavedAt', 'providerIdentity']
  if (!isRecord(value) || !hasOnlyKeys(value, known) || !isInstant(value.expectedSavedAt)) {
    throw vaultFailure('invalidIdentity')
  }
  return {
    expectedSavedAt: value.expectedSavedAt,
    providerIdentity: parseProviderIdentity(platform, value.providerIdentity),
  }
}

export function parsePendingSync(value: unknown): PendingSync {
  const known = ['id', 'rowId', 'replaceRowId', 'replaceAccountId']
  if (!isRecord(value) || !hasOnlyKeys(value, known)) {
    throw vaultFailure('invalidSync')
  }
  const id = parseId(value.id)
  const { rowId, replaceRowId, replaceAccountId } = value
  const replaces = replaceRowId !== undefined || replaceAccountId !== undefined
  if (rowId !== undefined && replaces) {
    throw vaultFailure('refreshAndReplace')
  }
  if (rowId !== undefined) return { id, rowId: parseId(rowId) }
  if (!replaces) return { id }
  return { id, replaceRowId: parseId(replaceRowId), replaceAccountId: parseId(replaceAccountId) }
}
