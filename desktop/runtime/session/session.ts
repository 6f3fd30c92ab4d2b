import { EventEmitter } from 'node:events'
import type { Protocol } from 'devtools-protocol'
import type * as Electron from 'electron'
import { defaultUserAgent } from '../app/application.ts'
import type { ProtocolSession } from '../chromium/browser.ts'
import { CookiesStandIn } from './cookies.ts'
import { engine, runningEngine } from '../chromium/engine.ts'
import { createWebRequest } from './gate.ts'
import type { HeaderRecord } from '../net/headers.ts'
import type { RequestingSession } from '../net/net-exchange.ts'
import { fetchIn } from '../net/net-fetch.ts'
import { protocol, toPage } from './scheme.ts'
import { offerDownloads } from './session-downloads.ts'
import { applyIdentity, identityHeaders, type Identity } from './session-identity.ts'
import { applyPermissionCheck } from './session-permissions.ts'
import { RequestNews } from './web-request-news.ts'

type PermissionCheck = Parameters<Electron.Session['setPermissionCheckHandler']>[0]

const DEFAULT_LANGUAGES = 'zh-CN,zh'

/**
 * What pages and requests share: cookies, storage, identity and the host's say in their requests.
 * The default session lies in the profile; every other one is a context in the browser's memory.
 */
export class SessionStandIn extends EventEmitter implements SessionInterface, RequestingSession {
  readonly cookies = new CookiesStandIn(() => this.contextId())
  readonly webRequest = createWebRequest()

  private readonly partition: string
  private readonly news = new RequestNews(this.webRequest)
  private chosenIdentity: Partial<Identity> = {}
  private openRequests = new AbortController()
  private context: Promise<string | undefined> | undefined
  private permissionCheck: PermissionCheck = null
  private permissions: Promise<void> | undefined

  constructor(partition: string) {
    super()
    this.partition = partition
  }

  /** The browser's context of this session; undefined for its default one. */
  contextId(): Promise<string | undefined> {
    this.context ??= this.open()
    return this.context
  }

  /**
   * Gives a new page what its session says, before it runs. The sessions of its cross-site frames
   * need the same. As in Electron, a popup gets the application's user agent, not its session's.
   */
  async preparePage(page: ProtocolSession, { isPopup }: { isPopup: boolean }): Promise<void> {
    const identity = this.currentIdentity()
    this.news.follow(page)
    // All at once: some pages answer nothing until they run, and then it must have been said.
    await Promise.all([
      // Bodies of uploads would otherwise be copied through this process, and every reply would be
      // decoded once more in its page, for an inspector that nobody opens.
      page.send('Network.enable', {
        maxPostDataSize: 1,
        maxResourceBufferSize: 1,
        maxTotalBufferSize: 1,
      }),
      applyIdentity(page, isPopup ? { ...identity, userAgent: defaultUserAgent() } : identity),
      (this.permissions ??= this.applyPermissions()),
    ])
  }

  /** Only the default session knows the client's scheme. */
  get protocol(): Electron.Protocol {
    if (this.partition) throw new Error('Only the default session serves a scheme in this runtime')
    return protocol as Electron.Protocol
  }

  getUserAgent(): string {
    return this.currentIdentity().userAgent
  }

  /** Holds for pages that are opened from now on. */
  setUserAgent(userAgent: string, acceptLanguages?: string): void {
    this.chosenIdentity = { userAgent, languages: acceptLanguages }
  }

  /** A browser without windows refuses whatever a page requests, so nobody needs to be asked. */
  setPermissionRequestHandler(): void {}

  /** Holds once the next page opens. */
  setPermissionCheckHandler(handler: PermissionCheck): void {
    this.permissionCheck = handler
    this.permissions = undefined
  }

  fetch(input: string | Request, init?: RequestInit): Promise<Response> {
    return fetchIn(this, input, init)
  }

  async clearStorageData(options: Electron.ClearStorageDataOptions = {}): Promise<void> {
    const { origin, storages } = options
    await this.withPage((page) =>
      page.send('Storage.clearDataForOrigin', {
        origin: origin === undefined ? '*' : toPage(origin),
        storageTypes: storages?.map((storage) => STORAGES[storage]).join(',') ?? 'all',
      }),
    )
  }

  async clearCache(): Promise<void> {
    await this.withPage((page) => page.send('Network.clearBrowserCache'))
  }

  /** Ends the requests of the host. Those of pages end with their page. */
  async closeAllConnections(): Promise<void> {
    this.openRequests.abort()
    this.openRequests = new AbortController()
  }

  /** The browser runs without a proxy. */
  async resolveProxy(): Promise<string> {
    return 'DIRECT'
  }

  identity(): HeaderRecord {
    return identityHeaders(this.currentIdentity())
  }

  connections(): AbortSignal {
    return this.openRequests.signal
  }

  private currentIdentity(): Identity {
    const { userAgent = defaultUserAgent(), languages = DEFAULT_LANGUAGES } = this.chosenIdentity
    return { userAgent, languages }
  }

  private async applyPermissions(): Promise<void> {
    await applyPermissionCheck(await engine(), await this.contextId(), this.permissionCheck)
  }

  private async open(): Promise<string | undefined> {
    const browser = await engine()
    const { browserContextId } = this.partition
      ? await browser.root.send('Target.createBrowserContext', { disposeOnDetach: true })
      : {}
    await offerDownloads(browser, this, browserContextId)
    return browserContextId
  }

  /**
   * Storage can only be cleared through a page of the context. Not a hidden one: once no window is
   * open the browser refuses to make those.
   */
  private async withPage(work: (page: ProtocolSession) => Promise<unknown>): Promise<void> {
    const browser = await engine()
    const browserContextId = await this.contextId()
    const options = { url: 'about:blank', background: true, browserContextId }
    const { targetId } = await browser.root.send('Target.createTarget', options)
    try {
      const attached = await browser.root.send('Target.attachToTarget', { targetId, flatten: true })
      await work(browser.session(attached.sessionId))
    } finally {
      await browser.root.send('Target.closeTarget', { targetId })
    }
  }
}

type SessionInterface = Pick<
  Electron.Session,
  | 'clearCache'
  | 'clearStorageData'
  | 'closeAllConnections'
  | 'fetch'
  | 'getUserAgent'
  | 'protocol'
  | 'resolveProxy'
  | 'setPermissionCheckHandler'
  | 'setPermissionRequestHandler'
  | 'setUserAgent'
>

const STORAGES = {
  cachestorage: 'cache_storage',
  cookies: 'cookies',
  filesystem: 'file_systems',
  indexdb: 'indexeddb',
  localstorage: 'local_storage',
  serviceworkers: 'service_workers',
  shadercache: 'shader_cache',
} satisfies Record<string, Protocol.Storage.StorageType>

const sessions = new Map<string, SessionStandIn>()

function fromPartition(partition: string): SessionStandIn {
  if (!runningEngine()) throw new Error('Sessions exist once the application is ready')
  if (partition.startsWith('persist:')) {
    throw new Error('Only the default session is persistent in this runtime')
  }
  const session = sessions.get(partition) ?? new SessionStandIn(partition)
  sessions.set(partition, session)
  return session
}

export const session = {
  fromPartition: (partition: string) => fromPartition(partition),
  get defaultSession() {
    return fromPartition('')
  },
}

/** The session that a window or a request names, the default one unless it does. */
export function sessionOf(options: {
  session?: Electron.Session
  partition?: string
}): SessionStandIn {
  return (options.session as unknown as SessionStandIn) ?? fromPartition(options.partition ?? '')
}
