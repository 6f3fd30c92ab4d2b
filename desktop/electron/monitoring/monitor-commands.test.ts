import { expect, test } from 'vitest'
import { monitorControlInput } from './monitor-commands.ts'

const A = '0A5D4C9E-0000-0000-0000-000000000001'
const B = '0b5d4c9e-0000-0000-0000-000000000002'
const plan = {
  enabled: true,
  time: '09:30',
  timeZone: 'Asia/Shanghai',
  questionIds: ['b', 'A', 'a'],
  engines: ['yuanbao', 'deepseek'],
  catchUp: 'all',
}

test.each([
  ['report-status', undefined, undefined],
  ['check-monitor-engines', undefined, undefined],
  [
    'start-monitoring',
    { jobId: A, engines: ['yuanbao', 'deepseek'] },
    { engines: ['deepseek', 'yuanbao'], jobId: A.toLowerCase(), retry: false },
  ],
  [
    'start-monitoring-queue',
    { jobIds: [B, A], engines: ['qwen'] },
    { engines: ['qwen'], jobIds: [B, A.toLowerCase()] },
  ],
  ['recover-monitoring-result', { jobId: B }, { jobId: B }],
  [
    'configure-monitoring-schedule',
    { jobId: B, schedule: { enabled: false, scheduleId: A } },
    { jobId: B, schedule: { scheduleId: A.toLowerCase(), enabled: false } },
  ],
  [
    'configure-monitoring-schedule',
    { jobId: B, schedule: plan },
    {
      jobId: B,
      schedule: { ...plan, questionIds: ['A', 'a', 'b'], engines: ['deepseek', 'yuanbao'] },
    },
  ],
])('%s has one normal form for its parameters', (kind, given, normal) => {
  expect(monitorControlInput(kind, given)).toStrictEqual(normal)
  expect(monitorControlInput(kind, normal)).toStrictEqual(normal)
})

test.each([
  ['report-status', null],
  ['pause-monitoring', {}],
  ['start-monitoring', undefined],
  ['start-monitoring', { jobId: B, engines: ['qwen'], question: '净水器哪家好' }],
  ['start-monitoring', { jobId: B, engines: ['qwen'], retry: 'yes' }],
  ['check-monitor-engines', { engines: [] }],
  ['check-monitor-engines', { engines: ['qwen', 'qwen'] }],
  ['check-monitor-engines', { engines: ['constructor'] }],
  ['start-monitoring-queue', { engines: ['qwen'], jobIds: [A, A.toLowerCase()] }],
  ['recover-monitoring-result', { jobId: B, sceneId: '' }],
  ['refresh-monitoring-evidence', { jobId: B, runId: A }],
  ['configure-monitoring-schedule', { jobId: B, schedule: { ...plan, enabled: false } }],
  ['configure-monitoring-schedule', { jobId: B, schedule: { ...plan, time: '24:00' } }],
  ['configure-monitoring-schedule', { jobId: B, schedule: { ...plan, timeZone: 'Mars/Base' } }],
  ['configure-monitoring-schedule', { jobId: B, schedule: { ...plan, scheduleId: A } }],
])('%s refuses %j', (kind, given) => {
  expect(() => monitorControlInput(kind, given)).toThrow('Invalid monitor command parameters')
})
