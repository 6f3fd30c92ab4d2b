import { expect, test } from 'vitest'
import type { DesktopRelease, UpdateSnapshot } from '#bridge/update-channel.ts'
import { describeUpdateStatus, UNKNOWN_UPDATE, type CommandState } from './update-status.ts'

const REVISION = '3f9c1ab2'.repeat(5)
const INSTALLED = {
  installedVersion: '1.8.2',
  installedRevision: REVISION,
  installedPublishedAt: '2026-03-12T10:00:00Z',
}
const RELEASE: DesktopRelease = {
  id: '0'.repeat(40),
  url: '/downloads/setup.exe',
  sha256: '0'.repeat(64),
  version: '1.9.0',
  publishedAt: '2026-03-14T01:00:00Z',
  bytes: 96_000_000,
  revision: '0'.repeat(40),
}

const describeState = (state: Partial<UpdateSnapshot>, command: CommandState = { error: '' }) =>
  describeUpdateStatus({ ...UNKNOWN_UPDATE, ...INSTALLED, release: RELEASE, ...state }, command)

test.each<
  [
    string,
    Partial<UpdateSnapshot>,
    CommandState | undefined,
    [string, string, string, string | undefined],
  ]
>([
  [
    'nothing to do',
    { status: 'current' },
    undefined,
    ['客户端版本', 'v1.8.2 · 03-12 18:00', 'quiet', 'circle-check'],
  ],
  [
    'a version alone',
    { status: 'current', installedPublishedAt: '' },
    undefined,
    ['客户端版本', 'v1.8.2 · 已是最新', 'quiet', 'circle-check'],
  ],
  [
    'a download',
    { status: 'downloading', progress: 46 },
    undefined,
    ['正在下载 46%', '新版 03-14 09:00', 'quiet', undefined],
  ],
  [
    'a ready update',
    { status: 'ready' },
    undefined,
    ['有新版本可安装', '新版 03-14 09:00', 'ready', 'download'],
  ],
  [
    'a blocked update',
    { status: 'ready', blockedReason: 'publishing' },
    undefined,
    ['等待发布结束', '新版 03-14 09:00', 'waiting', 'clock'],
  ],
  [
    'a running login check',
    { status: 'ready', blockedReason: 'platform-login-check' },
    undefined,
    ['等待登录检查结束', '新版 03-14 09:00', 'waiting', 'clock'],
  ],
  [
    'a reason of another state',
    { status: 'idle', blockedReason: 'publishing' },
    undefined,
    ['客户端版本', 'v1.8.2 · 03-12 18:00', 'quiet', 'download'],
  ],
  [
    'a failed update',
    { status: 'error' },
    undefined,
    ['更新未完成', 'v1.8.2 · 03-12 18:00', 'error', 'triangle-alert'],
  ],
  [
    'a refused command',
    { status: 'current' },
    { error: '请稍后' },
    ['更新未完成', 'v1.8.2 · 03-12 18:00', 'error', 'triangle-alert'],
  ],
  [
    'a check',
    { status: 'idle' },
    { pending: 'check', error: '' },
    ['正在检查更新', 'v1.8.2 · 03-12 18:00', 'quiet', undefined],
  ],
])('the entry shows %s', (_case, state, command, expected) => {
  const { entryTitle, entrySubtitle, tone, icon } = describeState(state, command)
  expect([entryTitle, entrySubtitle, tone, icon]).toEqual(expected)
})

test('before the host has answered the entry promises nothing', () => {
  const { entryTitle, entrySubtitle, entryAriaLabel, copyText } = describeUpdateStatus(
    UNKNOWN_UPDATE,
    { error: '' },
  )
  expect([entryTitle, entrySubtitle, entryAriaLabel, copyText]).toEqual([
    '客户端版本',
    '自动更新已开启',
    '客户端更新 · 自动更新已开启',
    '当前版本：未知\n更新状态：自动更新已开启',
  ])
})

test('both versions are told with all that is known of them', () => {
  const view = describeState({ status: 'ready' })
  expect(view.entryAriaLabel).toBe(
    '客户端版本：v1.8.2（2026-03-12 18:00 发布，构建 3f9c1ab） · 更新已就绪',
  )
  expect(view.currentSummary).toBe('v1.8.2（2026-03-12 18:00 发布）')
  expect(view.latestSummary).toBe('v1.9.0（2026-03-14 09:00 发布 · 约 92 MB）')
  expect(view.copyText).toBe(
    [
      '当前版本：v1.8.2',
      '发布时间：2026-03-12 18:00（北京时间）',
      `构建版本：${REVISION}`,
      '更新状态：更新已就绪',
      '最新版本：v1.9.0 · 2026-03-14 09:00 发布 · 约 92 MB',
      `最新构建：${'0'.repeat(40)}`,
    ].join('\n'),
  )
})

test('what the host could not find out is left out', () => {
  const view = describeState({
    status: 'current',
    installedRevision: 'unknown',
    installedVersion: '',
  })
  expect(view.entryAriaLabel).toBe('客户端版本：2026-03-12 18:00 发布 · 已是最新版本')
  expect(view.copyText).not.toContain('构建')
})
