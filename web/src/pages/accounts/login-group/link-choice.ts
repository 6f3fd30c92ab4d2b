import { userDisplayName, type UserRecord } from '../../../contracts/accounts/user-record.ts'

/** The client accounts that are ticked, and the one that serves a computer's first sign-in. */
export interface LinkChoice {
  selectedIds: string[]
  defaultId: string
}

/** The default stays while it is ticked, and otherwise passes to the first that is. */
export function withSelection(selectedIds: string[], defaultId: string): LinkChoice {
  return {
    selectedIds,
    defaultId: selectedIds.includes(defaultId) ? defaultId : (selectedIds[0] ?? ''),
  }
}

/** Linked clients may all show the web user's name, so they are told apart by their own. */
export function clientAccountLabel(
  client: Omit<UserRecord, 'role'>,
  webUser: UserRecord,
  { selectedIds, defaultId }: LinkChoice,
): string {
  if (!selectedIds.includes(client.id)) return userDisplayName({ ...client, role: 'client' })
  return client.id === defaultId ? userDisplayName(webUser) : client.username
}
