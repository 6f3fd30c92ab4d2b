import type { WebContents } from 'electron'
import { isWhole } from '#bridge/shapes.ts'
import { membersOf } from '../../../core/foreign-data.ts'
import { parseSecureAddress } from '../../../core/outside-address.ts'
import { bodyText } from '../../kit/body-text.ts'
import {
  attachDebugger,
  DebuggerTap,
  DURABLE_BODIES,
  type ProtocolRecord,
} from '../../kit/debugger-tap.ts'
import { CREATOR_ORIGIN, isDouyinManager } from '../douyin-addresses.ts'
import {
  findCreatedWorkId,
  matchDouyinWorkListBodies,
  refusesWork,
  type DouyinCreatorWorkMatch,
  type ExpectedWork,
} from './douyin-work-match.ts'

const MAX_BODY_BYTES = 2 * 1024 * 1024
const MAX_WORK_LIST_BODIES = 16
const MAX_AWAITED_BODIES = 64
const COMMAND_LIMIT_MS = 30_000
const SCHEDULED_WORKS = '4'

type ReplyKind = 'create' | 'work-list'

const OBSERVED_PATHS = new Map<string, ReplyKind>([
  ['/web/api/media/aweme/create_v2', 'create'],
  ['/web/api/media/aweme/create', 'create'],
  ['/janus/douyin/creator/pc/work_list', 'work-list'],
  ['/web/api/media/aweme/post', 'work-list'],
  ['/web/api/media/aweme/search/post', 'work-list'],
])

/**
 * Keeps what the creator centre answers its own pages: the id of a work that it took, and the lists of
 * works, which tell more than their cards. It sends no request, and nothing in it ever fails.
 */
export class DouyinCreatorObserver {
  /** Called as soon as the page sends one. */
  onWorkSent = (): void => {}

  private readonly page: WebContents
  private readonly awaited = new Map<unknown, ReplyKind>()
  /** The requests that have carried a work. A refusal speaks of its own only. */
  private readonly sent = new Set<unknown>()
  /** Gone once the observer is disposed. */
  private tap: DebuggerTap | undefined
  /** Newest first. */
  private lists: string[] = []
  private createdId: string | undefined
  private isEnabled = false

  constructor(page: WebContents) {
    this.page = page
    if (page.isDestroyed()) return
    this.tap = new DebuggerTap(page, { commandMs: COMMAND_LIMIT_MS })
    this.tap.listen((method, params, fromChild) => {
      if (!fromChild) this.hear(method, params)
    })
    this.tap.onDetach(() => (this.isEnabled = false))
    page.on('did-start-navigation', this.observeNetwork)
    page.on('destroyed', this.dispose)
    this.observeNetwork()
  }

  /** A work is on its way to the platform, or has been taken. */
  get isWorkSent(): boolean {
    return this.sent.size > 0
  }

  /** Null unless the page is the content manager and has received a list. */
  match(expected: Omit<ExpectedWork, 'awemeId'>): DouyinCreatorWorkMatch | null {
    if (this.lists.length === 0 || !isDouyinManager(this.page.getURL())) return null
    return matchDouyinWorkListBodies(this.lists, { ...expected, awemeId: this.createdId })
  }

  /** The connection stays attached: the file chooser needs it too. */
  readonly dispose = (): void => {
    this.tap?.stop()
    this.tap = undefined
    this.awaited.clear()
    this.lists = []
    this.page.off('did-start-navigation', this.observeNetwork)
    this.page.off('destroyed', this.dispose)
  }

  private readonly observeNetwork = (): void => {
    try {
      if (!attachDebugger(this.page) && this.isEnabled) return
    } catch {
      return // The next navigation tries again.
    }
    this.isEnabled = true
    this.tap?.send('Network.enable', DURABLE_BODIES).catch(() => (this.isEnabled = false))
  }

  private hear(method: string, { requestId, request, response }: ProtocolRecord): void {
    const { awaited } = this
    if (method === 'Network.requestWillBeSent') {
      if (observedKind(membersOf(request).url) !== 'create') return
      this.sent.add(requestId)
      this.onWorkSent()
    } else if (method === 'Network.responseReceived') {
      const kind = replyKind(response)
      if (!kind) return
      if (awaited.size >= MAX_AWAITED_BODIES) awaited.delete(awaited.keys().next().value)
      awaited.set(requestId, kind)
    } else if (method === 'Network.loadingFailed') {
      awaited.delete(requestId)
    } else if (method === 'Network.loadingFinished') {
      const kind = awaited.get(requestId)
      awaited.delete(requestId)
      if (kind) void this.keepBody(requestId, kind)
    }
  }

  private async keepBody(requestId: unknown, kind: ReplyKind): Promise<void> {
    const answer = await this.tap?.send('Network.getResponseBody', { requestId }).catch(() => {})
    const { text } = bodyText(answer, MAX_BODY_BYTES)
    if (text === undefined || !this.tap) return
    if (kind === 'create') {
      this.createdId = findCreatedWorkId(text) ?? this.createdId
      if (refusesWork(text)) this.sent.delete(requestId)
    } else {
      const others = this.lists.filter((list) => list !== text)
      this.lists = [text, ...others].slice(0, MAX_WORK_LIST_BODIES)
    }
  }
}

function replyKind(response: unknown): ReplyKind | undefined {
  const { status, url } = membersOf(response)
  return isWhole(status, 200, 299) ? observedKind(url) : undefined
}

function observedKind(address: unknown): ReplyKind | undefined {
  const url = parseSecureAddress(String(address))
  if (url?.origin !== CREATOR_ORIGIN) return undefined
  const kind = OBSERVED_PATHS.get(url.pathname.replace(/\/+$/u, ''))
  const listsScheduled = kind === 'work-list' && url.searchParams.get('status') === SCHEDULED_WORKS
  return listsScheduled ? undefined : kind
}
