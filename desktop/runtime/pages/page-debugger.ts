import { EventEmitter } from 'node:events'
import type { Protocol } from 'devtools-protocol'
import type * as Electron from 'electron'
import { ProtocolError, type Browser, type ProtocolSession } from '../chromium/browser.ts'
import type { PagePresence } from '../chromium/page-presence.ts'
import { createEvent } from '../event.ts'
import { neverSettles } from './page-script.ts'

type Provided = 'attach' | 'detach' | 'isAttached' | 'sendCommand'

interface Connection {
  browser: Browser
  session: ProtocolSession
}

/** What some of the host's commands concern besides the browser. */
export interface DebuggedPage {
  focus: Pick<PagePresence, 'emulate' | 'endEmulation'>
  /** False for input that the host's own listeners prevent. */
  mayEnter: (method: string, params: unknown) => boolean
}

const EMULATE_FOCUS = 'Emulation.setFocusEmulationEnabled'
/** Electron's parser refuses a message from here on, and drops it. */
const TOO_MANY_LEVELS = 200

/**
 * The host's own conversation with a page, beside the one that this runtime holds. What both set,
 * such as the user agent, is as the host wants it, since it came last.
 */
export class PageDebugger extends EventEmitter implements Pick<Electron.Debugger, Provided> {
  private readonly connect: () => Promise<Connection>
  private readonly page: DebuggedPage
  private connection: Promise<Connection> | undefined
  /** The frames and workers that the host speaks to, by their sessions. */
  private readonly children = new Map<string, string>()

  constructor(connect: () => Promise<Connection>, page: DebuggedPage) {
    super()
    this.connect = connect
    this.page = page
  }

  isAttached(): boolean {
    return this.connection !== undefined
  }

  attach(protocolVersion = '1.3'): void {
    if (this.connection) throw new Error('Debugger is already attached to the target')
    if (!/^1\.[0-3]$/u.test(protocolVersion)) {
      throw new Error('Requested protocol version is not supported')
    }
    const connection = this.connect()
    this.connection = connection
    connection.then(
      ({ browser, session }) => {
        if (this.connection === connection) this.forward(browser, session, '')
      },
      () => {}, // the page has gone, which detaches
    )
  }

  /** Also happens by itself when the page goes. */
  detach(): void {
    if (!this.connection) return
    this.connection
      .then(({ browser, session }) =>
        browser.root.send('Target.detachFromTarget', { sessionId: session.id }),
      )
      .then(() => this.page.focus.endEmulation())
      .catch(() => {})
    this.connection = undefined
    this.emit('detach', createEvent(), 'target closed')
  }

  async sendCommand(method: string, params?: unknown, sessionId?: string): Promise<unknown> {
    if (!this.connection) throw new Error('No target available')
    const { browser, session } = await this.connection
    if (!this.page.mayEnter(method, params)) return {}
    const receiver = sessionId ? browser.session(sessionId) : session
    try {
      const answer = await receiver.send(method as never, (params ?? {}) as never)
      if (method === EMULATE_FOCUS) {
        const { enabled } = params as Protocol.Emulation.SetFocusEmulationEnabledRequest
        this.page.focus.emulate(enabled, this.children.get(sessionId ?? ''))
      }
      return hasArrived(answer) ? answer : await neverSettles()
    } catch (error) {
      if (!(error instanceof ProtocolError)) throw error
      // Hosts know these by the protocol's own words.
      throw new Error(error.message.slice(`${method}: `.length), { cause: error })
    }
  }

  private forward(browser: Browser, session: ProtocolSession, sessionId: string): void {
    session.onAny((method, params) => {
      if (!this.connection || !hasArrived(params)) return
      this.emit('message', createEvent(), method, params, sessionId)
      if (method !== 'Target.attachedToTarget') return
      // The frames and workers that the host asked for speak through the same event.
      const { sessionId: child, targetInfo } = params as Protocol.Target.AttachedToTargetEvent
      this.children.set(child, targetInfo.targetId)
      this.forward(browser, browser.session(child), child)
    })
  }
}

/** Whether Electron would have passed on what a message carries. */
function hasArrived(content: unknown): boolean {
  let level = [content].filter(isNested)
  // The first level is the message itself.
  for (let depth = 2; level.length > 0; depth += 1) {
    if (depth >= TOO_MANY_LEVELS) return false
    level = level.flatMap((part) => Object.values(part)).filter(isNested)
  }
  return true
}

function isNested(value: unknown): value is object {
  return typeof value === 'object' && value !== null
}
