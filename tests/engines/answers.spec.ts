import { ENGINE_KEYS } from '../../bridge/platforms.ts'
import { resultsOf } from '../../service/families/monitoring/monitor-runs.ts'
import { expect, test } from '../client/fixtures.ts'
import {
  addJob,
  checkEngines,
  clearOpenJobs,
  countSends,
  resultsAtService,
  runJob,
  saidBy,
  signInToEngines,
} from '../client/monitoring.ts'

test('the logins outlast a restart, and the service gets what each engine has said', async ({
  startSignedIn,
  service,
  sites,
}) => {
  test.slow()
  clearOpenJobs(service)
  const first = await startSignedIn()
  await signInToEngines(first)
  await first.stop()

  const client = await startSignedIn()
  expect(await checkEngines(client)).toEqual(ENGINE_KEYS.map(() => 'ready'))
  const job = addJob(service, ENGINE_KEYS)
  expect(await runJob(client, job)).toMatchObject({ phase: 'done' })

  expect(resultsAtService(service, job)).toEqual(
    Object.fromEntries(ENGINE_KEYS.map((engine) => [engine, saidBy(sites, job, engine)])),
  )
  // Qwen lists its search words below.
  const searches = resultsOf(service.store, job).map(({ process }) => process.search.steps[0])
  expect(searches.map((step) => step?.split('\n')[0])).toEqual([
    '搜索到 3 个网页',
    '搜索 2 个关键词，参考 3 篇资料',
    '已完成分析，共参考3篇资料',
    '搜索2个关键词共参考3篇资料',
    '引用 3 篇资料作为参考',
  ])
  expect(Object.values(countSends(sites, job))).toEqual([1, 1, 1, 1, 1])
  expect(await client.windows()).toHaveLength(1)
})
