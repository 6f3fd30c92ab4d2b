import { beforeEach, expect, test } from 'vitest'
import { createDemoService, type DemoService } from '../../app.ts'
import { call, signIn } from '../../testing.ts'

let service: DemoService
let token: string
beforeEach(async () => {
  service = createDemoService()
  ;({ token } = await signIn(service, 'client'))
})

const ask = (taskId: string, targetKey = 'zhihu') =>
  call(service, 'POST', '/api/desktop/ai-assist', {
    token,
    body: { schema: 1, channel: 'publishing', targetKey, taskId, page: {}, nodes: [] },
  })

test('a test decides what the assistance answers', async () => {
  expect((await ask('task-1')).body).toEqual({ verdict: 'uncertain' })
  service.store.assistance.decide = ({ stage }) => ({ verdict: 'act', nodeId: 7, stage })
  expect((await ask('task-1')).body).toMatchObject({ verdict: 'act', nodeId: 7 })
})

test('a task may ask eight times, and nobody for a platform that is switched off', async () => {
  for (let count = 0; count < 8; count += 1) await ask('task-1')
  const code = 'AI_ASSIST_TASK_RATE_LIMITED'
  expect(await ask('task-1')).toMatchObject({ status: 429, body: { code } })
  expect((await ask('task-2')).status).toBe(200)

  service.store.assistance.policy.disabledTargets = ['sohu']
  const refused = await ask('task-2', 'sohu')
  expect(refused).toMatchObject({ status: 503, body: { code: 'AI_ASSIST_DISABLED' } })
})
