import { randomUUID } from 'node:crypto'
import { session, webContents, type Session } from 'electron'
import { within } from '../../core/time-limit.ts'

/** For whatever holds no stored login: signing in to a new account, reading a public page. */
export const NO_ACCOUNT = ''

/** A browser session for one window with its popups, or for some requests. */
export interface OutsideSession {
  readonly session: Session
  /** Leaves nothing of a login behind. Whatever used the session must have ended. Never fails. */
  readonly release: () => Promise<void>
}

export interface OutsideSessionsOptions {
  /** What it answers lives until the client quits, used or not. */
  create: () => Session
  /** Whether any window shows a page in it. */
  isShown: (session: Session) => boolean
  wipeLimitMs?: number
}

/** The sessions that one account has had. */
interface Pool {
  clean: Session[]
  wiping: Set<Promise<void>>
}

/**
 * Lends browser sessions for outside sites. The runtime never frees one, so an account gets its own
 * again, and there are as many as it had in use at once. None ever passes to another account, and one
 * that wasn't seen to be empty is never used again.
 */
export class OutsideSessions {
  private readonly create: () => Session
  private readonly isShown: (session: Session) => boolean
  private readonly wipeLimitMs: number
  private readonly pools = new Map<string, Pool>()

  constructor({ create, isShown, wipeLimitMs = 10_000 }: OutsideSessionsOptions) {
    this.create = create
    this.isShown = isShown
    this.wipeLimitMs = wipeLimitMs
  }

  async borrow(account: string): Promise<OutsideSession> {
    const pool = this.pools.get(account) ?? { clean: [], wiping: new Set() }
    this.pools.set(account, pool)
    for (;;) {
      const used = pool.clean.pop()
      if (used) {
        if (await this.isFit(used)) return this.lend(used, pool)
      } else if (pool.wiping.size > 0) {
        // It will be free in a moment, while a new one would stay for ever.
        await Promise.race(pool.wiping)
      } else {
        return this.lend(this.create(), pool)
      }
    }
  }

  private lend(lent: Session, pool: Pool): OutsideSession {
    let taken: Promise<void> | undefined
    return { session: lent, release: () => (taken ??= this.takeBack(lent, pool)) }
  }

  private takeBack(lent: Session, pool: Pool): Promise<void> {
    const wiping = this.wipe(lent).then((isWiped) => {
      pool.wiping.delete(wiping)
      if (isWiped) pool.clean.push(lent)
    })
    pool.wiping.add(wiping)
    return wiping
  }

  private async wipe(used: Session): Promise<boolean> {
    const work = async (): Promise<boolean> => {
      // A reply under way could still set a cookie.
      await used.closeAllConnections()
      // What can't be cleared keeps nothing else from it.
      const cleared = await Promise.allSettled([
        used.clearStorageData(),
        used.clearCache(),
        used.clearAuthCache(),
      ])
      return cleared.every(({ status }) => status === 'fulfilled')
    }
    const isWiped = await this.inTime(work())
    // Not before: its guards hold for a page's last requests too.
    forgetHost(used)
    return isWiped
  }

  private async isFit(used: Session): Promise<boolean> {
    if (this.isShown(used)) return false
    // Pages send a last word as they go, and its answer may set a cookie after the wipe.
    return (await this.isEmpty(used)) || ((await this.wipe(used)) && (await this.isEmpty(used)))
  }

  private isEmpty({ cookies }: Session): Promise<boolean> {
    return this.inTime(cookies.get({}).then((found) => found.length === 0))
  }

  private inTime(work: Promise<boolean>): Promise<boolean> {
    return within(this.wipeLimitMs, new AbortController().signal, work).catch(() => false)
  }
}

/** Removes all that the host has attached to a session, which would also keep its last window in memory. */
function forgetHost(used: Session): void {
  const { webRequest } = used
  webRequest.onBeforeRequest(null)
  webRequest.onBeforeSendHeaders(null)
  webRequest.onSendHeaders(null)
  webRequest.onHeadersReceived(null)
  webRequest.onResponseStarted(null)
  webRequest.onBeforeRedirect(null)
  webRequest.onCompleted(null)
  webRequest.onErrorOccurred(null)
  used.setPermissionRequestHandler(null)
  used.setPermissionCheckHandler(null)
  used.cookies.removeAllListeners('changed')
  for (const name of used.eventNames()) {
    // The runtime's own listeners, whose names begin so, are needed for ever.
    if (!String(name).startsWith('-')) used.removeAllListeners(name)
  }
}

/** All there are: what the runtime keeps until the client quits can only be counted in one place. */
export const outsideSessions = new OutsideSessions({
  create: () => session.fromPartition(`vyr-outside-${randomUUID()}`),
  isShown: (used) => webContents.getAllWebContents().some((page) => page.session === used),
})
