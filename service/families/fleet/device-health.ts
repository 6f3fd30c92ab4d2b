import type { ControlChannel } from '../../control-channel.ts'
import type { Device } from '../../sessions.ts'
import type { Store } from '../../store.ts'
import { continueDemoComputer } from './demo-computers.ts'
import { LOOPBACK } from './request-trace.ts'

const RECENT_MS = 5 * 60 * 1000
const LISTED_COMMANDS = 50

/** The kinds of command that a computer takes now. None when it doesn't listen. */
export function capabilitiesOf(
  store: Store,
  control: ControlChannel,
  device: Device,
): unknown[] | undefined {
  if (device.status !== 'active') return undefined
  return store.demoComputers.get(device.id)?.capabilities ?? control.capabilitiesOf(device.id)
}

/** One computer as the fleet shows it: what the service has seen, and what the computer has reported. */
export function deviceHealth(store: Store, control: ControlChannel, device: Device) {
  const commands = [...store.deviceCommands.values()].filter(
    ({ deviceId }) => deviceId === device.id,
  )
  const demo = store.demoComputers.get(device.id)
  if (demo) continueDemoComputer(store, demo, commands)
  const capabilities = capabilitiesOf(store, control, device)
  const connected = capabilities !== undefined
  const report = demo?.report ?? device.activity
  return {
    id: device.id,
    name: device.name,
    clientAccountId: device.accountId,
    publishReviewRequired: store.accounts.get(device.accountId)?.manualPublishConfirm === true,
    presence: presenceOf(store, device, connected),
    control: {
      connected,
      remoteAddress: connected ? (demo?.remoteAddress ?? LOOPBACK) : undefined,
      capabilities: capabilities ?? [],
    },
    requestInfo: device.trace,
    runtime: report && { ...report, receivedAt: device.reportedAt },
    commands: commands.toReversed().slice(0, LISTED_COMMANDS),
  }
}

function presenceOf(store: Store, { status, trace }: Device, connected: boolean) {
  const now = store.now()
  if (connected)
    return { state: 'connected', lastObservedAt: now.toISOString(), source: 'websocket' }
  const seen = trace && {
    lastObservedAt: trace.receivedAt,
    source: trace.receivedAt === trace.lastHeartbeat?.receivedAt ? 'heartbeat' : 'request',
  }
  if (status !== 'active') return { state: 'revoked', ...seen }
  if (!seen) return { state: 'unknown' }
  const isRecent = now.getTime() - Date.parse(seen.lastObservedAt) < RECENT_MS
  return { state: isRecent ? 'recent' : 'stale', ...seen }
}
