/*
 * Checks which requests carry the desktop info header, both for the host's own fetch and for pages
 * seen through Electron's request hook. The evidence helper wires one instance to a recording
 * fetch and a fake session, and returns the header as it would leave: parsed, as plain text, or
 * null when absent. Forged headers in the input show whether a value was replaced, removed or
 * passed on.
 */
import type { Session } from 'electron'
import { expect, test } from 'vitest'
import type { HttpInit } from '../core/http.ts'
import type { ConnectionHealth } from './connection-info.ts'
import { createDesktopRequestEvidence } from './request-evidence.ts'

const SERVICE = 'https://service.example'
const REVISION = 'ab'.repeat(20)
const HEALTH: ConnectionHealth = { control: { state: 'connected', attempt: 1, failureCount: 0 } }
/**
 * The name is in lower case on purpose to differ from the one read back; header names match
 * regardless of case.
 */
const FORGED = { 'x-vyr-desktop-info': 'forged' }

/** A window with the id 7 holds the token "held-token". */
function evidence(buildRevision = REVISION) {
  const sent: Headers[] = []
  const { fetch, install } = createDesktopRequestEvidence({
    apiBase: SERVICE,
    clientInfo: { buildRevision },
    // A given window always has some health, if only an empty one, while without a window an
    // unknown token yields none. The tests tell the two ways of asking apart by this.
    connection: (windowId, token) => {
      if (token === 'failing-token') throw new Error('no health')
      if (token === 'held-token') return HEALTH
      return windowId === undefined ? undefined : {}
    },
    fetch: async (_url, init) => {
      sent.push(new Headers(init?.headers))
      return new Response()
    },
  })
  // Real info is a JSON object and is parsed; the forged text has no brace and comes back as it
  // is.
  const infoOf = (headers: Headers): unknown => {
    const value = headers.get('X-VYR-Desktop-Info')
    return value?.startsWith('{') ? JSON.parse(value) : value
  }
  return {
    send: async (url: string, headers?: HttpInit['headers']) => {
      // The headers are taken from what reached the transport, so changes made on the way are
      // included.
      await fetch(url, { headers })
      return infoOf(sent.at(-1)!)
    },
    /** The same from a page: what the hook makes of its headers. */
    sendFromPage: async (
      webContentsId: number | undefined,
      url: string,
      requestHeaders: Record<string, string>,
    ) => {
      // The fake session calls the listener as soon as it is installed, so the promise resolves
      // with the hook's answer to this one request.
      const answer = await new Promise<{ requestHeaders?: Record<string, string> }>((resolve) => {
        const webRequest = {
          onBeforeSendHeaders: (
            _filter: unknown,
            listener: (details: unknown, answer: typeof resolve) => void,
          ) => listener({ url, webContentsId, requestHeaders }, resolve),
        }
        install({ webRequest } as unknown as Session, new Set([7]))
      })
      // An answer without headers tells Electron to send the request unchanged, so the page's own
      // headers count.
      return infoOf(new Headers(answer.requestHeaders ?? requestHeaders))
    },
  }
}

const build = { schema: 1, buildRevision: REVISION }

// Paths are judged after decoding, so %61pi is the API. Beside the API, or where the path is
// malformed or leads out of it, made-up info is removed and the result is null. If the health
// can't be read, marking is given up and the caller's headers go out untouched, the forged one
// included.
test.each<[string, string, Record<string, string>, unknown]>([
  ['the API itself', '/api', {}, build],
  ['an escaped path to the API', '/%61pi/me', {}, build],
  [
    'a token that a window holds',
    '/api/me',
    { authorization: 'Bearer held-token' },
    { ...build, connection: HEALTH },
  ],
  ['a token that nobody holds', '/api/me', { authorization: 'Bearer other-token' }, build],
  ['another kind of login', '/api/me', { authorization: 'Basic held-token' }, build],
  ['info that the caller made up', '/api/me', FORGED, build],
  ['made-up info beside the API', '/apis', FORGED, null],
  ['a malformed escape', '/api/%zz', FORGED, null],
  ['a hidden way out of the API', '/api/%2e%2e%2fuploads', FORGED, null],
  [
    'health that cannot be read',
    '/api/me',
    { ...FORGED, authorization: 'Bearer failing-token' },
    'forged',
  ],
])('a request of the host with %s', async (_what, path, headers, info) => {
  expect(await evidence().send(SERVICE + path, headers)).toEqual(info)
})

test('other origins get what the caller gave, and a development build has no revision', async () => {
  // A foreign origin is left alone completely: the forged header isn't even removed.
  expect(await evidence().send('https://elsewhere.example/api/me', FORGED)).toBe('forged')
  expect(await evidence('development').send(`${SERVICE}/api/me`)).toEqual({
    schema: 1,
    buildRevision: 'unknown',
  })
})

test('only the console may send its health along with requests of its own', async () => {
  const { sendFromPage } = evidence()
  const url = `${SERVICE}/api/me`
  const headers = { ...FORGED, Authorization: 'Bearer other-token' }
  // Window 7 is allowed, so its forged value is replaced. The empty connection shows that the
  // window id was passed on, as a host request with this token gets none.
  expect(await sendFromPage(7, url, headers)).toEqual({ ...build, connection: {} })
  expect(await sendFromPage(8, url, headers)).toBe('forged')
  // A request that belongs to no page has no id to check and is treated like one from a foreign
  // page.
  expect(await sendFromPage(undefined, url, headers)).toBe('forged')
})
