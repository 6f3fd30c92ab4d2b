import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { PlatformKey } from '#bridge/platforms.ts'
import type { PageResultSource } from '../../publishing/results/result-source.ts'
import { LIST, listedPlatform, PaperWindow } from '../../publishing/results/testing.ts'
import type { AnyRun } from './adapter-run.ts'
import { ListedResult } from './listed-result.ts'

beforeEach(() => void vi.useFakeTimers({ toFake: ['Date'] }))
afterEach(() => void vi.useRealTimers())

test.each<[PlatformKey, string, boolean]>([
  ['sohu', 'mp.sohu.com/mpfe/v4/home', true],
  ['sohu', 'mp.sohu.com/mpfe/v4/home?from=edit', true],
  ['sohu', 'mp.sohu.com/mpfe/v4/home?from=list#/edit?id=1', false],
  ['sohu', 'mp.sohu.com/mpfe/v4/contentManagement/news/edit?id=1', false],
  ['sohu', 'mp.sohu.com/mpfe/v4/publish/article', false],
  ['baijiahao', 'baijiahao.baidu.com/builder/rc/home', true],
  ['baijiahao', 'baijiahao.baidu.com/builder/rc/edit/', false],
  ['ctrip', 'we.ctrip.com/publish/publishPictureTextNew', false],
  ['netease', 'mp.163.com/subscribe_v4/index.html#/article-publish', false],
])('after a click %s at %s is left for the list: %s', async (platformKey, page, isLeft) => {
  const load = vi.fn()
  const run = {
    options: { task: { platformKey } },
    timing: { timeoutMs: 60_000, pollMs: 1 },
    page: { url: () => `https://${page}`, load },
  } as unknown as AnyRun
  const row = { manager: { url: 'https://list.example' } } as PageResultSource
  const listed = new ListedResult(run, row)
  listed.noteGrant()
  vi.setSystemTime(Date.now() + 6000)
  expect(await listed.goToList()).toBe(isLeft)
  expect(load).toHaveBeenCalledTimes(isLeft ? 1 : 0)
})

test('a click on a row that opens nothing gives the turn back', async () => {
  const row = { state: 'published-record', titleMatched: true, submittedAt: Date.now() } as const
  const page = new PaperWindow({ [LIST]: row })
  const ended = new AbortController()
  const steps: string[] = []
  page.openRecheckResult = async () => steps.push('click') === 0
  const readResultState = page.readResultState.bind(page)
  page.readResultState = (query) => {
    if (steps.includes('click')) ended.abort()
    return readResultState(query)
  }
  const run = {
    options: { ...page.options(), article: { title: '标题' }, automatic: true },
    timing: { timeoutMs: 60_000, pollMs: 1 },
    signal: ended.signal,
    stage: (stage: string) => steps.push(stage),
    page,
  } as unknown as AnyRun
  const listed = new ListedResult(run, listedPlatform())
  listed.noteGrant()
  await expect(listed.read()).rejects.toThrow()
  expect(steps).toEqual(['result-link', 'click', 'result-link'])
})
