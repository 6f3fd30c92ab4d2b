import type { DeviceCommand } from '../control-channel.ts'
import type { DemoComputer } from '../families/fleet/demo-computers.ts'
import type { Store } from '../store.ts'
import { seededId } from './organisation.ts'
import { daysAgo, minutesAgo } from './time.ts'

/** The build that most computers of the demo run. */
export const DEMO_BUILD = '4f9c2a71d03be8c5a6174e92bd30c8f1a57e6d24'
const OLD_BUILD = '91b07e3c5da2486f0c1e7b9a34d8f25c60ae1b73'

const OLD_CAPABILITIES = ['report-status', 'refresh-scripts', 'flush-diagnostics']
const CAPABILITIES = [
  ...OLD_CAPABILITIES,
  'refresh-monitor-scripts',
  'start-publishing',
  'pause-publishing',
  'collect-publishing-scenes',
  'recheck-publishing-result',
  'update-client',
  'force-update-client',
  'check-platform-logins',
  'pause-monitoring',
  'resume-monitoring',
  'check-monitor-engines',
  'collect-monitor-scenes',
]

interface SeededComputer extends Partial<DemoComputer> {
  name: string
  client?: 'client' | 'east' | 'south'
  /** Never, when missing. */
  seenMinutesAgo?: number
  revoked?: boolean
}

/** The twelve computers of the web user `chain`, in every state that the fleet can show. */
export function seedFleet(store: Store): void {
  for (const [index, computer] of computers(store).entries()) {
    const { name, client = 'client', seenMinutesAgo, revoked, capabilities, report } = computer
    const id = `demo-computer-${index + 1}`
    const remoteAddress = `203.0.113.${20 + index}`
    const receivedAt = seenMinutesAgo === undefined ? undefined : minutesAgo(store, seenMinutesAgo)
    const arrival = receivedAt ? { receivedAt, remoteAddress, httpStatus: 200 } : undefined
    store.devices.set(id, {
      id,
      name,
      secret: `secret-of-${id}`,
      status: revoked ? 'revoked' : 'active',
      accountId: seededId(`chain-${client}`),
      lastSeenAt: receivedAt ?? daysAgo(store, 90),
      reportedAt: receivedAt,
      trace: arrival && { ...arrival, route: '/api/auth/device-activity', lastHeartbeat: arrival },
    })
    store.demoComputers.set(id, { capabilities, remoteAddress, report })
  }
  seedReceipts(store)
}

function computers(store: Store): SeededComputer[] {
  const online = { capabilities: CAPABILITIES, seenMinutesAgo: 0 }
  const report = (changes = {}) => ({ ...healthyReport(store), ...changes })
  const oldInfo = { appVersion: '0.8.2', buildRevision: OLD_BUILD, platform: 'win32', arch: 'x64' }
  const update = {
    commandId: 'demo-update',
    targetRevision: DEMO_BUILD,
    updatedAt: minutesAgo(store, 1),
  }
  const downloading = {
    ...update,
    mode: 'force',
    status: 'downloading',
    progress: 40,
    download: download(store),
  }
  const blocked = { ...update, mode: 'idle', status: 'waiting', blockedReason: 'publishing' }
  const failure = {
    reason: 'handshake-timeout',
    failurePhase: 'connecting',
    lastFailureAt: minutesAgo(store, 2),
  }
  const connection = {
    control: { state: 'retrying', attempt: 6, failureCount: 5, closeCode: 1006, ...failure },
    heartbeat: { state: 'ok', attempt: 212, failureCount: 0 },
  }
  const behind = {
    platformKey: 'zhihu',
    contract: 1,
    source: 'pack',
    sequence: 2,
    sha256: 'c41d'.repeat(16),
  }

  return [
    { name: '总部-运营-01', ...online, report: report({ monitorControl: monitorControl(store) }) },
    {
      name: '总部-运营-02',
      ...online,
      report: report({ clientInfo: oldInfo, update: downloading }),
    },
    {
      name: '华东-上海门店',
      client: 'east',
      ...online,
      report: report({ clientInfo: oldInfo, update: blocked }),
    },
    {
      name: '华南-广州门店',
      client: 'south',
      ...online,
      capabilities: OLD_CAPABILITIES,
      report: { clientInfo: oldInfo },
    },
    { name: '华南-深圳门店', client: 'south', seenMinutesAgo: 1, report: report({ connection }) },
    {
      name: '总部-设计部',
      seenMinutesAgo: 190,
      report: report({ publishing: { enabled: true, blocked: true, packs: [behind] } }),
    },
    { name: 'DESKTOP-7Q2M4KD' },
    { name: '已退还的笔记本', seenMinutesAgo: 40_000, revoked: true },
    { name: '华东-杭州门店', client: 'east', seenMinutesAgo: 900, report: report() },
    { name: '华东-南京门店', client: 'east', seenMinutesAgo: 2900, report: report() },
    { name: '华南-佛山门店', client: 'south', seenMinutesAgo: 4400, report: report() },
    {
      name: '仓储物流中心二楼直播间靠窗的那台备用电脑（周末与节假日值班使用）',
      seenMinutesAgo: 9000,
    },
  ]
}

function healthyReport(store: Store) {
  const refreshed = {
    enabled: true,
    blocked: false,
    lastRefreshAt: minutesAgo(store, 9),
    lastRefreshStatus: 'ok',
  }
  const builtin = (platformKey: string) => ({
    platformKey,
    contract: 1,
    source: 'builtin',
    sequence: 3,
  })
  return {
    clientInfo: { appVersion: '1.0.0', buildRevision: DEMO_BUILD, platform: 'win32', arch: 'x64' },
    diagnostics: {
      pendingCount: 2,
      lastSuccessAt: minutesAgo(store, 48),
      lastStatus: 'ok',
      durable: true,
    },
    publishing: { ...refreshed, packs: [builtin('zhihu'), builtin('toutiao')] },
    monitoring: { ...refreshed, packs: [builtin('deepseek')] },
    queue: { enabled: true, mode: 'automatic', busy: false, waitingCount: 1 },
  }
}

function monitorControl(store: Store) {
  const checkedAt = minutesAgo(store, 35)
  return {
    paused: false,
    engines: [
      { engine: 'deepseek', status: 'ready', checkedAt },
      { engine: 'doubao', status: 'saved' },
      {
        engine: 'qwen',
        status: 'error',
        code: 'ENGINE_PAGE_NOT_READY',
        aiAssisted: true,
        aiVerdict: 'login-required',
        checkedAt,
      },
      { engine: 'ernie', status: 'missing' },
      { engine: 'yuanbao', status: 'unknown' },
    ],
    resultSync: { pending: 0, status: 'ok', lastSyncedAt: checkedAt },
    commands: [
      {
        id: 'demo-scenes',
        kind: 'collect-monitor-scenes',
        status: 'completed',
        scenes: 2,
        updatedAt: checkedAt,
      },
    ],
    plans: [
      {
        id: 'demo-plan',
        time: '09:30',
        timeZone: 'Asia/Shanghai',
        questionCount: 12,
        enabled: true,
        nextDueAt: minutesAgo(store, -600),
      },
    ],
  }
}

function download(store: Store) {
  return {
    id: 'demo-download',
    trigger: 'remote',
    commandId: 'demo-update',
    revision: DEMO_BUILD,
    sha256: '7be2'.repeat(16),
    status: 'downloading',
    cache: 'miss',
    expectedBytes: 104_857_600,
    downloadedBytes: 41_943_040,
    reusedBytes: 0,
    rangeOffset: 0,
    requestCount: 1,
    startedAt: minutesAgo(store, 3),
    updatedAt: minutesAgo(store, 1),
  }
}

function seedReceipts(store: Store): void {
  const platforms = [
    { platformKey: 'zhihu', outcome: 'ready', httpVerified: true, qualification: 'clear' },
    { platformKey: 'sohu', outcome: 'probe-error', aiAssisted: true, aiVerdict: 'login-required' },
  ]
  const operation = {
    kind: 'check-platform-logins',
    status: 'completed',
    updatedAt: minutesAgo(store, 58),
    platforms,
  }
  const receipts: [
    computer: number,
    kind: string,
    DeviceCommand['status'],
    Partial<DeviceCommand>?,
  ][] = [
    [1, 'flush-diagnostics', 'failed', { reason: 'report-pending' }],
    [1, 'refresh-scripts', 'unconfirmed', { reason: 'server-restarted' }],
    [1, 'check-platform-logins', 'completed', { operation, receivedAt: minutesAgo(store, 60) }],
    [5, 'start-monitoring', 'expired', { reason: 'offline' }],
    [5, 'start-monitoring-queue', 'cancelled', { reason: 'cancelled-by-operator' }],
    [5, 'report-status', 'issued'],
    [5, 'configure-monitoring-schedule', 'queued', { expiresAt: minutesAgo(store, -120) }],
  ]
  for (const [index, [computer, kind, status, details]] of receipts.entries()) {
    const { id: deviceId, accountId } = store.devices.get(`demo-computer-${computer}`)!
    const createdAt = minutesAgo(store, 80 - index * 10)
    const id = `demo-receipt-${index + 1}`
    store.deviceCommands.set(id, {
      id,
      kind,
      status,
      accountId,
      deviceId,
      createdAt,
      expiresAt: createdAt,
      ...details,
    })
  }
}
