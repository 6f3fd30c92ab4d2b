/** What no platform may forget: nobody publishes unseen in an editor that they have loaded anew. */
import { expect, test } from 'vitest'
import type { ExecuteOptions } from '../publishing/adapter-contract.ts'
import { NeteasePublishingAdapter } from '../platforms/netease/netease-adapter.ts'
import { SohuPublishingAdapter } from '../platforms/sohu/sohu-adapter.ts'
import { ZhihuPublishingAdapter } from '../platforms/zhihu/zhihu-adapter.ts'
import { scriptedRun } from '../platforms/kit/testing.ts'

const FINISHED_DRAFT = {
  inspect: { ready: true, empty: true, draftId: '7' },
  fill: { filled: true },
  check: { ready: true, matches: true, titleMatches: true, markers: [], imageKeys: [] },
  cover: { ready: true },
  fields: { ready: true },
}

test.each([
  ['netease', NeteasePublishingAdapter],
  ['sohu', SohuPublishingAdapter],
  ['zhihu', ZhihuPublishingAdapter],
] as const)('on %s nothing passes in an editor that was loaded anew', async (key, Adapter) => {
  const stop = new AbortController()
  const guards: unknown[] = []
  const { log, request, options } = scriptedRun(
    key,
    {
      ...FINISHED_DRAFT,
      intent: () => (log.includes('open') ? { nonce: '', isUnguarded: true } : {}),
      guard({ allowConfirm, awaitsEditor }) {
        if (guards.push({ allowConfirm, awaitsEditor }) === 4) stop.abort()
        return { installed: true }
      },
    },
    { reloadDraft: async () => {}, hasCookies: async () => true },
  )
  const adapter = new Adapter({ ...options, saveWaitMs: 0 })
  const byHand = { ...request, automatic: false, signal: stop.signal } as ExecuteOptions<never>
  await expect(adapter.execute(byHand)).rejects.toMatchObject({ code: 'EXECUTION_STOPPED' })
  expect(guards.slice(2, 4)).toEqual([
    { allowConfirm: true },
    { allowConfirm: false, awaitsEditor: true },
  ])
})
