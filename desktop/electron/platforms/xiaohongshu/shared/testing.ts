import { EventEmitter } from 'node:events'
import type { WebContents } from 'electron'

export const NOTE = {
  noteId: '6745a0c30000000012345678',
  title: '标题',
  caption: '第一行\n第二行',
  declareAI: true,
  postedIds: ['spectrum/a', 'spectrum/b'],
}

type RequestFilter = (request: object, answer: (verdict: { cancel?: boolean }) => void) => void

/** A window's page as the observers and the barrier meet it. A test plays the browser's events. */
export class FakePage extends EventEmitter {
  readonly bodies = new Map<string, unknown>()
  readonly debugger = Object.assign(new EventEmitter(), {
    isAttached: () => true,
    sendCommand: async (method: string, { requestId = '' } = {}) =>
      method === 'Page.getFrameTree'
        ? { frameTree: { frame: { id: 'main', loaderId: 'loader', url: this.address } } }
        : this.bodies.get(requestId),
  })
  readonly session = {
    webRequest: {
      onBeforeRequest: (_urls: unknown, filter?: RequestFilter) => (this.filter = filter),
    },
  }
  address: string
  openWindow: (() => object) | undefined

  private filter: RequestFilter | undefined
  private requests = 0

  constructor(address: string) {
    super()
    this.address = address
  }

  get contents(): WebContents {
    return this as unknown as WebContents
  }

  getURL = () => this.address
  isDestroyed = () => false
  setWindowOpenHandler = (handler: () => object) => (this.openWindow = handler)

  tell(method: string, event: object, childSession?: string): void {
    this.debugger.emit('message', {}, method, event, childSession)
  }

  /** The three events of one request. */
  exchange(
    request: { url: string; method: string; postData?: string },
    body: object | null,
    { event = {}, response = {} }: { event?: object; response?: object } = {},
  ): void {
    const requestId = String((this.requests += 1))
    const common = { requestId, frameId: 'main', loaderId: 'loader', type: 'Fetch', ...event }
    this.bodies.set(requestId, { body: JSON.stringify(body), base64Encoded: false })
    this.tell('Network.requestWillBeSent', { documentURL: this.address, ...common, request })
    if (!body) return
    this.tell('Network.responseReceived', {
      ...common,
      response: { url: request.url, status: 200, ...response },
    })
    this.tell('Network.loadingFinished', common)
  }

  navigate(url: string): void {
    this.emit('did-start-navigation', { url, isMainFrame: true, isSameDocument: false })
    this.address = url
  }

  isPrevented(name: string, details: object = {}): boolean {
    let prevented = false
    this.emit(name, { isMainFrame: true, ...details, preventDefault: () => (prevented = true) })
    return prevented
  }

  isCancelled(method: string, url: string): boolean {
    let cancelled = false
    this.filter?.({ method, url }, ({ cancel = false }) => (cancelled = cancel))
    return cancelled
  }
}
