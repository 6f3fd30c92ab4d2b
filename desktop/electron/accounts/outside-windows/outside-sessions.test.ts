import { EventEmitter } from 'node:events'
import type { Session } from 'electron'
import { expect, test, vi } from 'vitest'
import {
  configureExternalBrowserSession,
  installExternalBrowserHeaders,
} from './external-browser.ts'
import { OutsideSessions } from './outside-sessions.ts'

/** What the runtime would keep for ever, by its number. */
class FakeSession extends EventEmitter {
  readonly kept = new Set<string>()
  readonly webRequest = Object.fromEntries(
    [
      'onBeforeRequest',
      'onBeforeSendHeaders',
      'onSendHeaders',
      'onHeadersReceived',
      'onResponseStarted',
      'onBeforeRedirect',
      'onCompleted',
      'onErrorOccurred',
    ].map((hook) => [hook, (...parts: unknown[]) => this.keep(hook, parts.at(-1))]),
  )
  readonly cookies = Object.assign(new EventEmitter(), { get: async () => this.stored })
  stored: object[] = []

  setUserAgent(): void {}
  setPermissionRequestHandler = (handler: unknown) => this.keep('permission request', handler)
  setPermissionCheckHandler = (handler: unknown) => this.keep('permission check', handler)
  closeAllConnections = async (): Promise<void> => {}
  clearCache = async (): Promise<void> => {}
  clearAuthCache = async (): Promise<void> => this.keep('HTTP login', null)
  clearStorageData = async (): Promise<void> => void (this.stored = [])

  private keep(name: string, handler: unknown): void {
    if (handler) this.kept.add(name)
    else this.kept.delete(name)
  }
}

function newSessions() {
  const made: FakeSession[] = []
  /** In which a window is still open. */
  const shown = new Set<object>()
  const sessions = new OutsideSessions({
    create: () => made[made.push(new FakeSession()) - 1] as unknown as Session,
    isShown: (session) => shown.has(session),
    wipeLimitMs: 20,
  })
  return { sessions, made, shown }
}

test('an account has as many sessions as it ever used at once, and shares none', async () => {
  const { sessions, made } = newSessions()
  const used = new Map<string, Set<Session>>()
  const use = async (account: string, windows: number) => {
    const lent = await Promise.all(Array.from({ length: windows }, () => sessions.borrow(account)))
    const own = used.get(account) ?? new Set()
    for (const { session } of lent) used.set(account, own.add(session))
    // The next ones are asked for while these are still being wiped.
    for (const { release } of lent) void release()
  }
  for (const windows of [1, 3, 2, 3, 1]) {
    for (const account of ['甲', '乙', '']) await use(account, account === '甲' ? windows : 1)
  }
  expect(made).toHaveLength(3 + 1 + 1)
  expect([...used.values()].flatMap((own) => [...own])).toHaveLength(made.length)
})

test.each<[string, (session: FakeSession) => void]>([
  ['fails', (session) => (session.clearCache = () => Promise.reject(new Error('busy')))],
  ['never ends', (session) => (session.clearStorageData = () => new Promise(() => {}))],
  [
    'leaves a cookie',
    (session) => (session.clearStorageData = async () => void (session.stored = [{}])),
  ],
])('a session whose wipe %s is never used again', async (_how, spoil) => {
  const { sessions, made } = newSessions()
  const first = await sessions.borrow('甲')
  spoil(made[0]!)
  await first.release()
  const next = [await sessions.borrow('甲'), await sessions.borrow('甲')]
  expect(next.map(({ session }) => session)).not.toContain(first.session)
})

test('a session in which a page is still open is never used again', async () => {
  const { sessions, shown } = newSessions()
  const first = await sessions.borrow('甲')
  shown.add(first.session)
  await first.release()
  expect((await sessions.borrow('甲')).session).not.toBe(first.session)
})

test('a cookie that comes after the wipe costs another wipe, and no session', async () => {
  const { sessions, made } = newSessions()
  const first = await sessions.borrow('甲')
  await first.release()
  made[0]!.stored = [{}]
  expect((await sessions.borrow('甲')).session).toBe(first.session)
  expect(made[0]!.stored).toEqual([])
})

test('a session that was given back twice serves one window', async () => {
  const { sessions } = newSessions()
  const lent = await sessions.borrow('甲')
  await Promise.all([lent.release(), lent.release()])
  await lent.release()
  const [one, other] = [await sessions.borrow('甲'), await sessions.borrow('甲')]
  expect(one.session).not.toBe(other.session)
})

test('nothing of the last window acts on the next, which gets guards of its own', async () => {
  const { sessions, made } = newSessions()
  const prepare = ({ session }: { session: Session }) => {
    configureExternalBrowserSession(session, 'Chrome/1')
    installExternalBrowserHeaders(session, 'Chrome/1')
  }
  const first = await sessions.borrow('甲')
  const [own] = made as [FakeSession]
  prepare(first)
  const guarded = [new Set(own.kept), own.listenerCount('will-download')]
  own.kept.add('HTTP login')
  first.session.webRequest.onCompleted(vi.fn())
  first.session.cookies.on('changed', vi.fn())
  own.on('-ipc-message', () => {}) // the runtime's own
  await first.release()
  expect([own.kept.size, own.eventNames(), own.cookies.eventNames()]).toEqual([
    0,
    ['-ipc-message'],
    [],
  ])
  prepare(await sessions.borrow('甲'))
  expect([own.kept, own.listenerCount('will-download')]).toEqual(guarded)
})
