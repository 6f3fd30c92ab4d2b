import type { LinkedLogin } from '../link/connection-info.ts'

/**
 * Whose login the script packs are downloaded with: the newest one of all signed-in windows. Every
 * binding is an object of its own, so that a download can tell whether the login is still the same.
 */
export class PackDownloadSessions {
  private readonly onChange: () => void
  private readonly sessions = new Map<number, Readonly<LinkedLogin>>()

  constructor(onChange: () => void) {
    this.onChange = onChange
  }

  current(): Readonly<LinkedLogin> | undefined {
    return [...this.sessions.values()].at(-1)
  }

  bind(windowId: number, { ownerId, token }: LinkedLogin): void {
    if (!ownerId || typeof token !== 'string' || !/^\S{8,}$/u.test(token)) return
    const bound = this.sessions.get(windowId)
    if (bound?.ownerId === ownerId && bound.token === token) return
    // Only a new entry goes to the end of a map.
    this.sessions.delete(windowId)
    this.sessions.set(windowId, Object.freeze({ ownerId, token }))
    this.onChange()
  }

  detach(windowId: number): void {
    const before = this.current()
    this.sessions.delete(windowId)
    if (this.current() !== before) this.onChange()
  }

  clear(): void {
    this.sessions.clear()
    this.onChange()
  }
}
