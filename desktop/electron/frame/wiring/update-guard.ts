import type { IpcMain } from 'electron'
import type { NativeWork } from './native-work.ts'

export type ChannelRegistrar = Pick<IpcMain, 'handle' | 'removeHandler'>

export interface UpdateGuardOptions {
  work: NativeWork
  isInstalling: () => boolean
  /** What a call gets while an update installs: an answer, or a failure that it throws. */
  refuse: () => unknown
}

/** Registers channels that take no new work while an update installs, and hold one back while they work. */
export function guardChannels(
  ipc: ChannelRegistrar,
  { work, isInstalling, refuse }: UpdateGuardOptions,
): ChannelRegistrar {
  return {
    handle: (channel, listener) =>
      ipc.handle(channel, (event, ...values: unknown[]) =>
        isInstalling() ? refuse() : work.during(() => listener(event, ...values)),
      ),
    removeHandler: (channel) => ipc.removeHandler(channel),
  }
}
