import type { IpcMain } from 'electron'
import { channelError } from '#bridge/channel.ts'
import {
  parseUpdateRequest,
  UPDATE_CHANNEL,
  UPDATE_FAILURES,
  type PublishingScriptsHealth,
  type UpdateAction,
  type UpdateSnapshot,
} from '#bridge/update-channel.ts'
import { bridgeReply } from '../core/bridge-reply.ts'
import { isTrustedSender, type SenderRule } from '../core/bridge-sender.ts'
import type { DesktopUpdater } from './desktop-updater.ts'

export interface UpdateBridgeOptions extends SenderRule {
  ipc: Pick<IpcMain, 'handle' | 'removeHandler'>
  updater: Pick<DesktopUpdater, 'snapshot' | 'check' | 'offer' | 'dispose'>
  /** How the scripts for the platforms' editors do, while there is somebody to ask. */
  publishingScripts: () => Promise<PublishingScriptsHealth> | undefined
}

/**
 * Lets the console see the updater and ask it for a check or the installation. Needs no login, so that a
 * client can be updated that can't sign in any more, and answers while an update installs.
 */
export function registerUpdateBridge(options: UpdateBridgeOptions): { dispose(): void } {
  const { ipc, updater, publishingScripts } = options
  ipc.handle(UPDATE_CHANNEL, (event, value: unknown) =>
    bridgeReply(UPDATE_FAILURES.general, async (): Promise<UpdateSnapshot> => {
      if (!isTrustedSender(event, options)) throw channelError(UPDATE_FAILURES.sender)
      const snapshot = await carryOut(updater, parseUpdateRequest(value))
      return { ...snapshot, publishingScripts: await publishingScripts() }
    }),
  )
  return {
    dispose() {
      ipc.removeHandler(UPDATE_CHANNEL)
      updater.dispose()
    },
  }
}

async function carryOut(
  updater: UpdateBridgeOptions['updater'],
  action: UpdateAction,
): Promise<UpdateSnapshot> {
  switch (action) {
    case 'status':
      return updater.snapshot()
    case 'check':
      return updater.check({ trigger: 'manual' })
    case 'install':
      return updater.offer()
  }
}
