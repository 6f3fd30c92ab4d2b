/** What no platform may forget: an editor that is only slow is no missing login. */
import { afterEach, expect, test, vi } from 'vitest'
import { scriptedRun } from '../platforms/kit/testing.ts'
import { PLATFORMS } from './platforms.ts'

afterEach(() => void vi.restoreAllMocks())

/** Douyin wants pictures before it opens a window. */
const platforms = PLATFORMS.filter(({ platformKey }) => platformKey !== 'douyin')

test.each(platforms)(
  'on $platformKey nobody is called to an editor that takes 14 seconds',
  async ({ platformKey, createAdapter }) => {
    const start = Date.now()
    let seconds = 0
    vi.spyOn(Date, 'now').mockImplementation(() => start + seconds * 1000)
    const stop = new AbortController()
    const inspect = () => {
      seconds += 2
      if (seconds === 14) stop.abort()
      return {}
    }
    const callUser = vi.fn()
    const { request, options } = scriptedRun(
      platformKey,
      { inspect, 'editor-inspect': inspect },
      { callUser, resumeEditor: async () => {} },
    )
    const forDiagnosis = { ...options, diagnosticOnly: true }
    const execution = createAdapter(forDiagnosis).execute({ ...request, signal: stop.signal })
    await expect(execution).rejects.toMatchObject({ code: 'EXECUTION_STOPPED' })
    expect([seconds, callUser.mock.calls.length]).toEqual([14, 0])
  },
)
