/*
 * Checks the one-line summary that `errorLogReport` writes for different kinds of event, and then
 * the shape of a whole report. The id, time and client info are fixed in `reportOf`, so what
 * differs between two reports comes from the event alone. Expected texts are written out in full,
 * so any change of wording or separator shows up here.
 */
import { expect, test } from 'vitest'
import type { DiagnosticEvent } from '../events/diagnostic-event.ts'
import { errorLogReport } from './error-log-report.ts'

const TASK = '7d9f0a52-3c1e-4b6a-9a8e-0f5b2d7c6e41'
const publishing = {
  kind: 'publishing',
  taskId: TASK,
  platformKey: 'sohu',
  stage: 'execution',
} as const
const operation = { kind: 'operation', action: 'operation' } as const
/**
 * The kind is `operation` although the channel is `publishing`, so these events reach the
 * `aiAssist` branch by their action alone.
 */
const assisted = { kind: 'operation', channel: 'publishing', action: 'aiAssist' } as const

const reportOf = (event: DiagnosticEvent) =>
  errorLogReport({
    clientEventId: 'event',
    collectedAt: '2026-11-01T08:00:00.000Z',
    clientInfo: { appVersion: '1.2.3' },
    event,
  })

// Together the rows enter each branch of `summaryOf`. Some also pin a default: a selector of 90
// characters is cut to 80, an absent `skippedSceneCount` reads 0, and a monitor event without an
// engine falls through to the plain `channel: code` form.
test.each<[DiagnosticEvent, string]>([
  [
    { ...publishing, code: 'SH_COVER_MISSING', reason: 'editor' },
    'sohu execution: SH_COVER_MISSING / editor',
  ],
  [
    {
      ...publishing,
      code: 'PUBLISH_SCENE_SNAPSHOT',
      platformStage: 'cover',
      pageBundleCapture: 'failed',
    },
    'sohu 发布现场采集失败 · cover',
  ],
  [
    {
      ...assisted,
      code: 'AI_FALLBACK_SUCCEEDED',
      engine: 'qwen',
      aiStage: 'asking',
      aiSelector: 'x'.repeat(90),
    },
    `AI兜底成功 · qwen · asking · ${'x'.repeat(80)}`,
  ],
  [
    { ...assisted, code: 'AI_FALLBACK_HARD_WALL', aiHardWall: 'quota-exceeded' },
    'AI硬墙识别 · publishing · unknown · quota-exceeded',
  ],
  [
    {
      ...operation,
      channel: 'monitor',
      engine: 'qwen',
      code: 'MONITOR_SCENE_SNAPSHOT',
      pageBundleCapture: 'failed',
    },
    'qwen AI 监控现场：MONITOR_SCENE_SNAPSHOT · 采集失败',
  ],
  [
    {
      ...operation,
      channel: 'publishing',
      action: 'collectScenes',
      code: 'PUBLISH_SCENES_COLLECTED',
      sceneCount: 3,
      failedSceneCount: 1,
    },
    '发布现场采集：收集完成，附件按队列上传；现场 3，失败 1，超出本次上限 0',
  ],
  [
    {
      ...operation,
      channel: 'monitor',
      engine: 'ernie',
      monitorStage: 'answer',
      code: 'ENGINE_ANSWER_TIMEOUT',
    },
    'ernie answer: ENGINE_ANSWER_TIMEOUT',
  ],
  [
    {
      ...operation,
      channel: 'platform-auth',
      platformKey: 'csdn',
      code: 'AUTH_PAGE_LOAD_FAILED',
      networkCode: 'ERR_FAILED',
    },
    'platform-auth csdn: AUTH_PAGE_LOAD_FAILED / ERR_FAILED',
  ],
  [{ ...operation, channel: 'monitor', code: 'HEARTBEAT_FAILED' }, 'monitor: HEARTBEAT_FAILED'],
  [{ ...assisted, code: 'CLOUD_UNAVAILABLE' }, 'AI兜底未决 · publishing · unknown'],
  [{ kind: 'lifecycle', code: 'UNRESPONSIVE' }, 'desktop: UNRESPONSIVE'],
])('%j', (event, summary) => {
  expect(reportOf(event).errorSummary).toBe(summary)
})

test('a report names the work that it belongs to and holds the whole event', () => {
  const event = {
    ...operation,
    channel: 'monitor',
    code: 'ENGINE_TIMEOUT',
    jobId: 'job',
    runId: 'run',
  }
  // With no `taskId`, the description ends in the job and the run, while `errorSummary` leaves
  // both out. The time of collection is expected inside `clientInfo`.
  expect(reportOf(event)).toEqual({
    clientEventId: 'event',
    category: 'other',
    description: '客户端后台自动上报：monitor: ENGINE_TIMEOUT；提问任务 job；执行 run',
    errorSummary: 'monitor: ENGINE_TIMEOUT',
    logContent: expect.stringContaining('"reportMode": "automatic"'),
    clientInfo: { appVersion: '1.2.3', collectedAt: '2026-11-01T08:00:00.000Z' },
    source: 'desktop',
  })
  // Parsed first, so that the event is compared by value; `toMatchObject` lets the log hold
  // further members such as `reportMode`.
  expect(JSON.parse(reportOf(event).logContent)).toMatchObject({ schemaVersion: 1, event })
})
