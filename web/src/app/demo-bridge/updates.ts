import type { SendRequest } from '#bridge/channel.ts'
import { PLATFORM_KEYS } from '#bridge/platforms.ts'
import {
  UPDATE_FAILURES,
  type DesktopRelease,
  type DownloadRecord,
  type UpdateSnapshot,
} from '#bridge/update-channel.ts'
import { demoChannel } from './channel.ts'

const INSTALLED = {
  version: '1.8.2',
  revision: '3f9c1ab2'.repeat(5),
  publishedAt: '2026-03-12T10:00:00.000Z',
}
const SHA256 = '5d0f2c9e'.repeat(8)
const RELEASE: DesktopRelease = {
  id: 'a04be7d1'.repeat(5),
  revision: 'a04be7d1'.repeat(5),
  version: '1.9.0',
  publishedAt: '2026-03-14T01:00:00.000Z',
  sha256: SHA256,
  bytes: 96_468_992,
  url: '/downloads/VYR-Desktop-Setup-latest.exe',
}

const MESSAGES = {
  current: '当前已是最新版本',
  downloading: '正在从网络下载更新',
  ready: '安装包已校验，可以安装更新',
  installing: '正在启动更新安装',
}

/** A release waits to be found. Once installed it is the client's own. */
export function demoUpdates(): SendRequest {
  let installed: typeof INSTALLED = INSTALLED
  let status: keyof typeof MESSAGES = 'current'
  let progress = 0
  let startedAt = ''

  const advance = () => {
    if (status === 'installing') {
      installed = RELEASE
      status = 'current'
    }
    if (status === 'downloading') {
      progress = Math.min(100, progress + 8)
      if (progress === 100) status = 'ready'
    }
  }

  const snapshot = (): UpdateSnapshot => ({
    status,
    progress,
    message: MESSAGES[status],
    checkedAt: startedAt,
    supported: true,
    release: status === 'current' ? null : RELEASE,
    title: '发布更稳，监测更快',
    notes: '· 长文配图逐张核对后再提交\n· 监测结果可按引擎筛选\n· 修复窗口最小化后进度不刷新的问题',
    installedVersion: installed.version,
    installedRevision: installed.revision,
    installedPublishedAt: installed.publishedAt,
    blockedReason: null,
    download: startedAt ? downloadRecord() : undefined,
    downloadHistory: startedAt ? [downloadRecord()] : [],
    publishingScripts: {
      enabled: true,
      blocked: false,
      lastRefreshAt: INSTALLED.publishedAt,
      lastRefreshStatus: 'ok',
      packs: PLATFORM_KEYS.map((platformKey, index) =>
        index < 2
          ? {
              platformKey,
              contract: 3,
              source: 'pack',
              sequence: 12 + index,
              sha256: SHA256,
              createdAt: INSTALLED.publishedAt,
            }
          : { platformKey, contract: 3, source: 'builtin', sequence: 0 },
      ),
    },
  })

  const downloadRecord = (): DownloadRecord => ({
    id: '0b1f6a52-0c1d-4f1e-9a53-6b0c7d2e8f10',
    trigger: 'manual',
    revision: RELEASE.revision,
    sha256: SHA256,
    expectedBytes: RELEASE.bytes,
    startedAt,
    updatedAt: new Date().toISOString(),
    status: status === 'downloading' ? 'downloading' : 'ready',
    cache: 'miss',
    cachedBytes: 0,
    reusedBytes: 0,
    downloadedBytes: Math.round((RELEASE.bytes * progress) / 100),
    requestCount: 1,
    httpStatus: 200,
    rangeOffset: 0,
    measurementComplete: status !== 'downloading',
  })

  return demoChannel(UPDATE_FAILURES, {
    status() {
      advance()
      return snapshot()
    },
    check() {
      if (status === 'current' && installed === INSTALLED) {
        status = 'downloading'
        progress = 0
        startedAt = new Date().toISOString()
      }
      return snapshot()
    },
    install() {
      if (status === 'ready') status = 'installing'
      return snapshot()
    },
  })
}
