import type { AuthRequest, PlatformAccountRow } from '#bridge/platform-auth-channel.ts'
import type { AccountCall } from '../account-call.ts'
import { authFailure } from '../auth-failures.ts'
import { accountMetadata } from '../platform-account-row.ts'
import type { AccountMetadata } from './platform-auth-manager.ts'

/** Refuses a login that could not be bound afterwards. */
export async function assertBindable(
  call: AccountCall,
  { platformKey, accountId, rowId }: AuthRequest,
): Promise<void> {
  const local = await call.localRows('listInvalid')
  const ofPlatform = local.filter((row) => row.platformKey === platformKey)
  if (rowId === undefined) {
    if (ofPlatform.length >= call.user.accountLimit) throw authFailure('limitReached')
  } else if (!ofPlatform.some((row) => row.id === rowId && row.accountId === accountId)) {
    throw authFailure('boundAccountChanged')
  }
}

/** Makes an account known to the service, which learns its name and never its login. */
export async function syncAccount(
  call: AccountCall,
  { rowId, replaceRowId, replaceAccountId, platformKey, ...account }: AccountMetadata,
): Promise<PlatformAccountRow> {
  call.stillCurrent()
  let path = `${encodeURIComponent(platformKey)}/bind`
  if (replaceRowId !== undefined) path = `${encodeURIComponent(replaceRowId)}/replace`
  else if (rowId !== undefined) path = `${encodeURIComponent(rowId)}/refresh`
  else await assertRoom(call, platformKey, account.accountId)

  const reply = await call.ask({
    path: `/platform-accounts/${path}`,
    method: 'POST',
    body: account,
  })
  const row = accountMetadata(reply)
  const matches =
    (rowId === undefined ? row.id !== replaceRowId : row.id === rowId) &&
    row.platformKey === platformKey &&
    row.accountId === account.accountId &&
    row.accountName === account.accountName &&
    row.bound
  if (!matches) throw authFailure('syncMismatch')
  if (replaceAccountId !== undefined) await call.forget(replaceAccountId)
  return row
}

/** Another account may have been bound while the user signed in. The new login itself is stored already. */
async function assertRoom(call: AccountCall, platform: string, accountId: string): Promise<void> {
  const local = await call.localRows('listUnusable')
  const ofPlatform = local.filter((row) => row.platformKey === platform)
  const known = ofPlatform.some((row) => row.accountId === accountId)
  if (!known && ofPlatform.length >= call.user.accountLimit) {
    throw authFailure('limitReachedMeanwhile')
  }
}
