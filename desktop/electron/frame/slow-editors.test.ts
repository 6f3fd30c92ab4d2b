/** What no platform may forget: an editor that is only slow is no missing login. */
import { afterEach, expect, test, vi } from 'vitest'
import { scriptedRun } from '../platforms/kit/testing.ts'
import { PLATFORMS } from './platforms.ts'

afterEach(() => void vi.restoreAllMocks())

/** Douyin wants pictures before it opens a window. */
const platforms = PLATFORMS.filter(({ platformKey }) => platformKey !== 'douyin')

/** How often a run calls its user, which looks for an editor every two seconds and is then stopped. */
async function callsWithin(
  limitSeconds: number,
  { platformKey, createAdapter }: (typeof platforms)[number],
  address: string,
  inspection = {},
): Promise<number> {
  const start = Date.now()
  let seconds = 0
  vi.spyOn(Date, 'now').mockImplementation(() => start + seconds * 1000)
  const stop = new AbortController()
  const inspect = () => {
    seconds += 2
    if (seconds === limitSeconds) stop.abort()
    return inspection
  }
  const callUser = vi.fn()
  const { request, options } = scriptedRun(
    platformKey,
    { inspect, 'editor-inspect': inspect },
    { callUser, url: () => address, resumeEditor: async () => {} },
  )
  const forDiagnosis = { ...options, diagnosticOnly: true }
  const execution = createAdapter(forDiagnosis).execute({ ...request, signal: stop.signal })
  await expect(execution).rejects.toMatchObject({ code: 'EXECUTION_STOPPED' })
  expect(seconds).toBe(limitSeconds)
  return callUser.mock.calls.length
}

test.each(platforms)(
  'on $platformKey nobody is called to an editor that takes 14 seconds',
  async (platform) => {
    expect(await callsWithin(14, platform, 'about:blank')).toBe(0)
  },
)

/** Dayu has people sign in on its first page. */
test.each(platforms.filter(({ platformKey }) => platformKey !== 'dayu'))(
  'on $platformKey whoever must sign in is called at once',
  async (platform) => {
    expect(await callsWithin(6, platform, 'https://creator.example/login')).toBe(1)
  },
)

test('a sign-in page is also known by what it shows', async () => {
  const zhihu = platforms.find(({ platformKey }) => platformKey === 'zhihu')!
  const address = 'https://www.zhihu.com/signin'
  expect(await callsWithin(6, zhihu, address, { login: true })).toBe(1)
})
