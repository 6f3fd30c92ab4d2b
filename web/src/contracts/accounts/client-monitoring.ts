import { oneOf } from '#bridge/shapes.ts'
import {
  DOWNLOAD_CACHE_STATES,
  DOWNLOAD_STATUSES,
  type DownloadRecord,
} from '#bridge/update-channel.ts'
import { asCount, asFlag, asText, lenient, lenientList, lenientPart } from '../lenient.ts'
import { isNumber, nameList, numberOr, optional, recordOf, text } from '../readers.ts'

/**
 * What the service knows of a web user's computers. Much of it is their own report, and older builds
 * report less: nothing here refuses a reply.
 */

const COMMAND = {
  id: asText,
  kind: asText,
  status: asText,
  reason: asText,
  createdAt: asText,
  expiresAt: asText,
  receivedAt: asText,
  /** The work itself, which goes on after the command was answered. */
  operation: lenientPart({
    kind: asText,
    status: asText,
    code: asText,
    remoteAddress: asText,
    updatedAt: asText,
    platforms: lenientList({
      platformKey: asText,
      outcome: asText,
      httpVerified: asFlag,
      qualification: asText,
      qualificationCode: asText,
      probeReason: asText,
      aiAssisted: asFlag,
      aiVerdict: asText,
    }),
  }),
}

const PACK = {
  platformKey: asText,
  contract: asCount,
  sequence: asCount,
  sha256: asText,
  createdAt: asText,
}
const desiredPacks = lenientList({ ...PACK, useBuiltin: asFlag })
const packChannel = lenientPart({
  enabled: asFlag,
  blocked: asFlag,
  lastRefreshAt: asText,
  lastRefreshStatus: asText,
  packs: lenientList({ ...PACK, source: asText }),
})

const link = lenientPart({
  state: asText,
  attempt: asCount,
  failureCount: asCount,
  reason: asText,
  failurePhase: asText,
  closeCode: asCount,
  httpStatus: asCount,
  lastFailureAt: asText,
  retryAt: asText,
})
const connection = lenientPart({ control: link, heartbeat: link })

const isDownload = recordOf({
  id: text(),
  trigger: oneOf(['automatic', 'manual', 'remote']),
  commandId: optional(text()),
  revision: text(),
  sha256: text(),
  status: oneOf(DOWNLOAD_STATUSES),
  cache: oneOf(DOWNLOAD_CACHE_STATES),
  expectedBytes: isNumber,
  reusedBytes: isNumber,
  downloadedBytes: isNumber,
  requestCount: isNumber,
})

const monitorControl = lenientPart({
  paused: asFlag,
  activeJobId: asText,
  activeEngine: asText,
  progress: asCount,
  engines: lenientList({
    engine: asText,
    status: asText,
    code: asText,
    aiAssisted: asFlag,
    aiVerdict: asText,
    checkedAt: asText,
  }),
  resultSync: lenientPart({ pending: asCount, status: asText, lastSyncedAt: asText }),
  commands: lenientList({
    id: asText,
    kind: asText,
    status: asText,
    code: asText,
    scenes: (value) => numberOr(value, undefined),
    updatedAt: asText,
  }),
  plans: lenientList({
    id: asText,
    time: asText,
    timeZone: asText,
    questionCount: asCount,
    enabled: asFlag,
    nextDueAt: asText,
  }),
})

/** The computer's last heartbeat. */
const runtime = lenientPart({
  clientInfo: lenient({
    appVersion: asText,
    buildRevision: asText,
    platform: asText,
    arch: asText,
  }),
  receivedAt: asText,
  update: lenientPart({
    commandId: asText,
    mode: asText,
    status: asText,
    progress: asCount,
    // Byte counts are evidence: half a record is shown as none.
    download: (value) => (isDownload(value) ? (value as DownloadRecord) : undefined),
    blockedReason: asText,
    targetRevision: asText,
    updatedAt: asText,
  }),
  diagnostics: lenientPart({
    pendingCount: asCount,
    lastSuccessAt: asText,
    lastStatus: (value) => String(numberOr(value, asText(value))),
    durable: (value) => value !== false,
  }),
  publishing: packChannel,
  monitoring: packChannel,
  queue: lenientPart({ enabled: asFlag, mode: asText, busy: asFlag, waitingCount: asCount }),
  monitorControl,
  connection,
})

const ARRIVAL = { receivedAt: asText, remoteAddress: asText }
const requestInfo = lenientPart({
  ...ARRIVAL,
  route: asText,
  httpStatus: asCount,
  metadata: asText,
  reportedBuild: asText,
  connection,
  lastHeartbeat: lenientPart({ ...ARRIVAL, httpStatus: asCount }),
  lastReported: lenientPart({ ...ARRIVAL, reportedBuild: asText, connection }),
})

export const readClientMonitoring = lenient({
  observedAt: asText,
  latestBuild: asText,
  coverage: lenient({
    sampledTasks: asCount,
    withReport: asCount,
    withoutReport: asCount,
    pendingPlatformReview: asCount,
    truncated: asFlag,
  }),
  desiredPacks,
  desiredMonitorPacks: desiredPacks,
  recheckTasks: lenientList({
    id: asText,
    userId: asText,
    loginDeviceId: asText,
    title: asText,
    platformKey: asText,
    status: asText,
  }),
  devices: lenientList({
    id: asText,
    name: asText,
    clientAccountId: asText,
    publishReviewRequired: asFlag,
    presence: lenient({
      state: (value) => asText(value) || 'unknown',
      lastObservedAt: asText,
      source: asText,
    }),
    control: lenient({ connected: asFlag, remoteAddress: asText, capabilities: nameList }),
    requestInfo,
    runtime,
    commands: lenientList(COMMAND),
  }),
})

export const readDeviceCommand = lenient(COMMAND)

export type ClientMonitoringReply = ReturnType<typeof readClientMonitoring>
export type MonitoredDevice = ClientMonitoringReply['devices'][number]
export type DeviceRuntime = NonNullable<MonitoredDevice['runtime']>
export type DeviceCommand = ReturnType<typeof readDeviceCommand>
