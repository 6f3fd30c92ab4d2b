import { expect, test } from 'vitest'
import { createDemoService } from './app.ts'
import { balanceOf } from './families/funds/money.ts'
import { DEMO_IDS } from './seed/accounts.ts'
import { call, signIn } from './testing.ts'

test('an ordered question is answered in time and charged once, however many engines it has', async () => {
  let now = Date.now()
  const service = createDemoService({ clock: () => now })
  const { store } = service
  store.absentDesktop = true
  const { token } = await signIn(service, 'user')
  const before = balanceOf(store, DEMO_IDS.user, 'credit')
  const body = { questionIds: ['question-3'], engines: ['qwen', 'doubao'] }
  await call(service, 'POST', '/api/monitor/monitor-1/execute', { token, body })
  const job = [...store.monitorJobs.values()].at(-1)

  const standings = []
  for (const passedMs of [7000, 2000, 4000, 60_000]) {
    now += passedMs
    await call(service, 'GET', '/api/monitor', { token })
    const answers = [...store.monitorResults.values()].filter(({ jobId }) => jobId === job?.id)
    standings.push([
      job?.status,
      answers.length,
      before - balanceOf(store, DEMO_IDS.user, 'credit'),
    ])
  }
  expect(standings).toEqual([
    ['queued', 0, 0],
    ['running', 0, 0],
    ['done', 2, 3],
    ['done', 2, 3],
  ])
})
