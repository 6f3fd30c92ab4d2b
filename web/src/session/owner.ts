import { getSessionToken, getSessionUser } from './session-store.ts'

/** Whom a result belongs to that is still on its way. */
export interface Owner {
  userId: string
  token: string | undefined
}

export function currentOwner(): Owner {
  return { userId: getSessionUser()?.id ?? '', token: getSessionToken() }
}

/** Ask after every wait: a result for anybody but the current owner is dropped. */
export function isCurrentOwner(owner: Owner): boolean {
  const current = currentOwner()
  return Boolean(owner.token) && owner.token === current.token && owner.userId === current.userId
}
