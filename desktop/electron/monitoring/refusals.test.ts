/** The refusals that keep a question from being asked twice, or where nobody has ordered it. */
import { expect, test } from 'vitest'
import { LoginScopes } from '../core/login-scopes.ts'
import { createMonitorRequest } from './channel/monitor-request.ts'
import { createTrainingRequest } from './channel/training-request.ts'
import { failing, holding, monitoringScene } from './testing.ts'

test('neither the console nor a command gets an engine asked again unless it says so', async () => {
  const { addJob, startHost, token, asked } = await monitoringScene()
  const { id } = addJob(['deepseek', 'doubao', 'qwen'])
  const host = startHost({ script: failing('type', 'doubao', 'ENGINE_PAGE_TIMEOUT') })
  await host.run(id, { engines: ['deepseek', 'doubao'] })
  for (const [engine, code] of [
    ['deepseek', 'MONITOR_ENGINE_ALREADY_DONE'],
    ['doubao', 'MONITOR_RETRY_REQUIRED'],
  ] as const) {
    expect(await host.monitor.start(token, '', id, { engines: [engine] })).toMatchObject({ code })
    expect(await host.command('start-monitoring', { jobId: id, engines: [engine] })).toBe(false)
    expect((await host.commands())[0]).toMatchObject({ status: 'failed', code })
  }
  expect(asked()).toEqual(['deepseek'])
})

test('an open run keeps its engines, whoever wants others', async () => {
  const { addJob, startHost, token } = await monitoringScene()
  const { id } = addJob()
  const host = startHost({ script: failing('answer', 'deepseek', 'ENGINE_RESPONSE_TIMEOUT') })
  await host.run(id, { engines: ['deepseek'] })
  const locked = { code: 'MONITOR_SELECTION_LOCKED' }
  expect(await host.monitor.start(token, '', id, { engines: ['qwen'] })).toMatchObject(locked)
  expect(await host.monitor.queueStart(token, '', { engines: ['qwen'] })).toMatchObject(locked)
  await host.command('start-monitoring', { jobId: id, engines: ['qwen'] })
  expect(await host.commands()).toMatchObject([locked])
})

test('a command starts no job whose run this computer has no record of', async () => {
  const { addJob, startHost, service, store } = await monitoringScene()
  const job = addJob(['qwen'], { runId: 'elsewhere' })
  store.monitorRuns.set('elsewhere', { status: 'returned' } as never)
  const host = startHost()
  await host.command('start-monitoring', { jobId: job.id, engines: job.engines })
  const refusal = { kind: 'refused', status: 409, code: 'MONITOR_JOB_BUSY' } as const
  service.faults.add('POST /api/desktop/monitor-tasks/:id/runs', refusal)
  expect(await host.run(job.id)).toMatchObject({ phase: 'failed' })
  await host.command('start-monitoring', { jobId: job.id, engines: job.engines })
  const code = 'MONITOR_RECOVERY_REQUIRED'
  expect(await host.commands()).toMatchObject([{ code }, { code }])
})

test.each([
  [{ actorId: 'another' }, 'INVALID_SERVER_RESPONSE'],
  [{ deviceId: 'another' }, 'INVALID_SERVER_RESPONSE'],
  [{ engines: ['deepseek', 'qwen'] }, 'MONITOR_SELECTION_UNSUPPORTED'],
  [{ repeatCompleted: false }, 'MONITOR_SELECTION_UNSUPPORTED'],
])('nothing is asked under a claim that is granted with %j', async (change, code) => {
  const { addJob, startHost, service, asked } = await monitoringScene()
  const { fetch } = service
  service.fetch = async (url, init) => {
    const reply = await fetch(url, init)
    const isClaim = typeof url === 'string' && url.endsWith('/selected-runs')
    return isClaim ? Response.json({ ...((await reply.json()) as object), ...change }) : reply
  }
  const run = await startHost().run(addJob().id, { engines: ['qwen'], repeat: true })
  expect([run?.code, asked()]).toEqual([code, []])
})

test('a key that the service withdraws ends the run under way', async () => {
  const { addJob, startHost, service, token, record, asked } = await monitoringScene()
  const { id } = addJob()
  const { script, reached, release } = holding('answer')
  const host = startHost({ script })
  await host.monitor.start(token, '', id)
  await reached
  service.faults.add('POST /api/desktop/monitor-tasks/list', { kind: 'refused', status: 403 })
  expect(await host.monitor.list(token, '')).toMatchObject({ code: 'MONITOR_ACCESS_DENIED' })
  release()
  await host.idle()
  expect([(await record(id))?.phase, asked()]).toEqual(['interrupted', ['deepseek']])
})

test.each([
  ['monitor', '', '/desktop/monitor-training/runs/run/cancel'],
  ['monitor', '', '/desktop/monitor-runs/../result'],
  ['monitor', undefined, '/desktop/monitor-tasks/list'],
  ['training', undefined, '/desktop/monitor-tasks/list'],
  ['training', undefined, '/desktop/monitor-training/tasks/../runs'],
])('the %s channel with the key %j sends nothing to %s', async (channel, monitorApiKey, path) => {
  const scopes = new LoginScopes({ changedMessage: '', onEnd() {} })
  const create = channel === 'monitor' ? createMonitorRequest : createTrainingRequest
  const request = create({
    apiBase: 'http://127.0.0.1:8787',
    fetch: async () => Response.json({}),
    scope: scopes.enter(1, 'a-valid-token'),
    monitorApiKey,
    assertCurrent() {},
    endScope() {},
    stopWork() {},
  })
  await expect(request(path, { method: 'POST' })).rejects.toMatchObject({ code: 'INVALID_REQUEST' })
})
