import type { IpcMain } from 'electron'
import type { BridgeReply } from '#bridge/channel.ts'
import { DIAGNOSTICS_CHANNEL } from '#bridge/diagnostics-channel.ts'
import { MONITOR_CHANNEL } from '#bridge/monitor-channel.ts'
import { MONITOR_TRAINING_CHANNEL } from '#bridge/monitor-training-channel.ts'
import { PLATFORM_AUTH_CHANNEL } from '#bridge/platform-auth-channel.ts'
import { PUBLISHING_CHANNEL } from '#bridge/publishing-channel.ts'
import { UPDATE_CHANNEL } from '#bridge/update-channel.ts'

/** Those that the console calls by itself, without a click. */
const POLLED_CHANNELS = [
  DIAGNOSTICS_CHANNEL,
  MONITOR_CHANNEL,
  MONITOR_TRAINING_CHANNEL,
  PLATFORM_AUTH_CHANNEL,
  PUBLISHING_CHANNEL,
  UPDATE_CHANNEL,
]

const REFUSAL: BridgeReply<never> = {
  ok: false,
  code: 'CLIENT_QUITTING',
  message: '客户端正在退出',
}

/**
 * At quitting the services end before the console's window does. What it asks in between is refused,
 * where the runtime would print an error for a channel that nobody serves.
 */
export function refuseLateCalls(ipc: Pick<IpcMain, 'handle'>): void {
  for (const channel of POLLED_CHANNELS) ipc.handle(channel, () => REFUSAL)
}
