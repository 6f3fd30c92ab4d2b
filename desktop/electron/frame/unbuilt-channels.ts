import type { IpcMain } from 'electron'
import { channelError, parseChannelRequest, type ChannelFailures } from '#bridge/channel.ts'
import * as monitor from '#bridge/monitor-channel.ts'
import * as training from '#bridge/monitor-training-channel.ts'
import { bridgeReply } from '../core/bridge-reply.ts'
import { isTrustedSender, type SenderRule } from '../core/bridge-sender.ts'

interface Channel {
  name: string
  actions: readonly string[]
  keys: readonly string[]
  failures: ChannelFailures
}

/**
 * Channels whose services this client doesn't have yet. They apply the rules of every channel and
 * then answer their general failure. A service that arrives takes its line out of here.
 */
const CHANNELS: readonly Channel[] = [
  {
    name: monitor.MONITOR_CHANNEL,
    actions: monitor.MONITOR_ACTIONS,
    keys: monitor.MONITOR_KEYS,
    failures: monitor.MONITOR_FAILURES,
  },
  {
    name: training.MONITOR_TRAINING_CHANNEL,
    actions: training.MONITOR_TRAINING_ACTIONS,
    keys: training.MONITOR_TRAINING_KEYS,
    failures: training.MONITOR_TRAINING_FAILURES,
  },
]

export function registerUnbuiltChannels(
  ipc: Pick<IpcMain, 'handle' | 'removeHandler'>,
  rule: SenderRule,
): { dispose(): void } {
  for (const { name, actions, keys, failures } of CHANNELS) {
    ipc.handle(name, (event, value: unknown) =>
      bridgeReply(failures.general, async () => {
        if (!isTrustedSender(event, rule)) throw channelError(failures.sender)
        const { action } = parseChannelRequest(value, actions, keys, failures)
        if (action !== 'detach') throw channelError(failures.general)
        return null
      }),
    )
  }
  return {
    dispose() {
      for (const { name } of CHANNELS) ipc.removeHandler(name)
    },
  }
}
