import { expect, test } from 'vitest'
import type { MonitorRunSnapshot } from '#bridge/monitor-snapshots.ts'
import { engineLogin } from '../testing/fake-host.ts'
import { readDesktopJob } from './desktop-job.ts'
import { engineSelection } from './engine-selection.ts'
import { loginExpiryNotice } from './login-notices.ts'

const JOB = readDesktopJob({
  status: 'queued',
  engines: ['deepseek', 'doubao', 'qwen', 'ernie', 'yuanbao'],
  completedEngines: ['deepseek'],
  failedEngines: ['doubao'],
})
const LOGINS = [
  engineLogin('deepseek'),
  engineLogin('doubao'),
  engineLogin('qwen', { status: 'saved', lastSuccessAt: '' }),
  engineLogin('ernie', { status: 'waiting', code: 'ENGINE_VERIFICATION_REQUIRED' }),
]
const RUN: MonitorRunSnapshot = {
  jobId: '',
  phase: 'interrupted',
  progress: 0,
  engine: 'ernie',
  message: '',
  cost: null,
  results: [],
  updatedAt: '',
  busy: false,
  canFocus: false,
}

test('by default only signed-in engines without an answer are asked, and each says why', () => {
  const { rows, ...choice } = engineSelection(JOB, LOGINS, undefined, null, true)
  expect(choice).toEqual({
    locked: false,
    expired: false,
    selected: ['doubao'],
    retry: true,
    repeat: false,
  })
  expect(rows.map(({ available, reason }) => [available, reason])).toEqual([
    [true, '已完成，可再次执行'],
    [true, '可重试'],
    [true, '会话已保存，执行前检测；尚无成功提问记录，建议先确认登录可用'],
    [false, '需要验证'],
    [false, '未登录'],
  ])
})

test.each([
  ['ticked engines count where they are available', null, true, ['deepseek', 'qwen']],
  ['a host that cannot repeat leaves out those that have answered', null, false, ['qwen']],
  ['and all after an expired run', { ...RUN, phase: 'expired' }, false, []],
  [
    'an open run keeps its own, also without a login',
    { ...RUN, selectedEngines: ['yuanbao'] },
    true,
    ['yuanbao'],
  ],
] satisfies [string, MonitorRunSnapshot | null, boolean, string[]][])(
  '%s',
  (_behaviour, run, canRepeat, selected) => {
    expect(
      engineSelection(JOB, LOGINS, ['qwen', 'ernie', 'deepseek'], run, canRepeat).selected,
    ).toEqual(selected)
  },
)

test.each([
  [0, '已到期', true],
  [24, '将于', true],
  [72, '将于', false],
  [73, undefined, undefined],
])('a login that ends in %i hours', (hours, words, isUrgent) => {
  const authExpiresAt = new Date(hours * 3_600_000).toISOString()
  const notice = loginExpiryNotice(engineLogin('qwen', { authExpiresAt }), 0)
  expect([notice?.text.match(/已到期|将于/u)?.[0], notice?.isUrgent]).toEqual([words, isUrgent])
})
