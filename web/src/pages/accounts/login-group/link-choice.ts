import type { LoginGroup } from '../../../contracts/accounts/login-group.ts'
import { userDisplayName, type UserRecord } from '../../../contracts/accounts/user-record.ts'

/** The client accounts that are ticked, and the one that serves a computer's first sign-in. */
export interface LinkChoice {
  selectedIds: string[]
  defaultId: string
}

/** What the form holds. */
export interface LinkValues extends LinkChoice {
  limit: string
}

export function linksOf(group?: LoginGroup): LinkValues {
  return {
    selectedIds: group?.clientAccounts.map(({ id }) => id) ?? [],
    defaultId: group?.defaultClientAccountId ?? '',
    limit: String(group?.platformAccountLimit ?? 1),
  }
}

export function isSameChoice(one: LinkValues, other: LinkValues): boolean {
  const [first, second] = [one, other].map(({ selectedIds, defaultId, limit }) =>
    JSON.stringify([selectedIds.toSorted(), defaultId, Number(limit)]),
  )
  return first === second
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
