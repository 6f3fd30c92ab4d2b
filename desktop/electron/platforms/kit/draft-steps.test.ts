import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { AnyRun } from './adapter-run.ts'
import { editorReloads, requireEmptyDraft } from './draft-steps.ts'

beforeEach(() => void vi.useFakeTimers({ toFake: ['Date'] }))
afterEach(() => void vi.useRealTimers())

/** Answers how often the editor is loaded while one page is shown, with two looks a second. */
function startReloads() {
  let path = ''
  let isTouched = false
  const loadEditor = vi.fn(async () => void vi.setSystemTime(Date.now() + 4000))
  const page = {
    // Some pages count in their own address.
    url: () => `https://platform.example${path}?now=${Date.now()}`,
    isSafeToReload: async () => !isTouched,
  } as AnyRun['page']
  const returnToEditor = editorReloads({ page, browser: { loadEditor } }, async () => true)
  return async (shown: string, seconds: number, { touched = false } = {}) => {
    path = shown
    isTouched = touched
    loadEditor.mockClear()
    for (let look = 0; look < seconds * 2; look += 1) {
      await returnToEditor()
      vi.setSystemTime(Date.now() + 500)
    }
    return loadEditor.mock.calls.length
  }
}

test.each([
  ['/'],
  ['/creator'],
  ['/builder/rc'],
  ['/profile_v4/index'],
  ['/new/home'],
  ['/login.html'],
  ['/publish/contentManagement'],
  ['/dashboard/contents'],
  ['/profile_v4/graphic/articles'],
  ['/publish/publishPictureText'],
])('nobody is kept waiting at %s', async (path) => {
  expect(await startReloads()(path, 1)).toBe(1)
})

test('a page that wants something is left to its user, and the home page after it for the editor', async () => {
  const reloadsAt = startReloads()
  expect(await reloadsAt('/account/phone', 50)).toBe(0)
  expect(await reloadsAt('/account/phone', 90, { touched: true })).toBe(0)
  // The number was refused, and its field is empty again.
  expect(await reloadsAt('/account/phone', 50)).toBe(0)
  expect(await reloadsAt('/account/terms', 50)).toBe(0)
  // Nobody has begun anything, so it may be a home page of another name.
  expect(await reloadsAt('/account/terms', 200)).toBe(1)
  expect(await reloadsAt('/home', 10)).toBe(1)
  expect(await reloadsAt('/home', 200)).toBe(0)
})

test('a home page that only leads to such a page leaves a way back from it', async () => {
  const reloadsAt = startReloads()
  expect(await reloadsAt('/home', 3)).toBe(1)
  expect(await reloadsAt('/account/phone', 90, { touched: true })).toBe(0)
  expect(await reloadsAt('/home', 10)).toBe(1)
})

test.each([
  ['brings back a draft late', { ready: true, empty: false }, 'DRAFT_NOT_EMPTY'],
  ['gives way to a sign-in', { ready: false, empty: false }, undefined],
])('an editor that %s', async (_what, then, code) => {
  const looks = [{ ready: true, empty: true }]
  const run = {
    timing: { pollMs: 350 },
    texts: {},
    page: { command: async () => looks.pop() ?? then },
    sleep: async () => {},
    fail([failure]: readonly [string]) {
      throw new Error(failure)
    },
  } as unknown as AnyRun
  const end = requireEmptyDraft(run, { ready: true, empty: true })
  expect(await end.catch(({ message }: Error) => message)).toBe(code)
})
