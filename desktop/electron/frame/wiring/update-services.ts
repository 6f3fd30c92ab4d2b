import { join } from 'node:path'
import { app, dialog, ipcMain, type MessageBoxOptions } from 'electron'
import type {
  PublishingScriptsHealth,
  UpdateBlockReason,
  UpdateSnapshot,
} from '#bridge/update-channel.ts'
import type { SenderRule } from '../../core/bridge-sender.ts'
import { DesktopUpdater } from '../../update/desktop-updater.ts'
import { launchDesktopUpdate } from '../../update/installer/installer-launch.ts'
import { installedUpdateIdentity } from '../../update/release/installed-identity.ts'
import {
  desktopUpdateCapability,
  type ReleaseChannelId,
} from '../../update/release/release-channels.ts'
import { RemoteUpdate } from '../../update/remote/remote-update.ts'
import { registerUpdateBridge } from '../../update/update-bridge.ts'
import { findConsoleWindow } from '../console/console-windows.ts'
import type { UpdateHost } from './update-host.ts'

export interface UpdateServicesOptions extends SenderRule {
  packageSmoke: boolean
  userData: string
  apiBase: string
  getBlockReason: () => UpdateBlockReason | undefined
  updateHost: Pick<UpdateHost, 'prepare' | 'release'>
  /** Tells the service at once how every window stands. */
  notify: () => Promise<void>
  publishingScripts: () => Promise<PublishingScriptsHealth> | undefined
}

export interface UpdateServices {
  updater: DesktopUpdater
  remoteUpdate: RemoteUpdate
  /** Ends the channel, and the updater with it. */
  channel: { dispose(): void }
}

export async function buildUpdateServices(options: UpdateServicesOptions): Promise<UpdateServices> {
  const { userData, apiBase, getBlockReason, updateHost, notify } = options
  const { platform, arch } = process
  const appImage = process.env.APPIMAGE
  const capability = desktopUpdateCapability({
    packaged: app.isPackaged,
    packageSmoke: options.packageSmoke,
    platform,
    arch,
    appImage,
  })
  const { supported, channel } = capability
  const updater = new DesktopUpdater({
    root: join(userData, 'updates'),
    apiBase,
    installed: await installedUpdateIdentity(app.getAppPath(), app.getVersion()),
    supported,
    unsupportedReason: capability.supported ? undefined : capability.reason,
    channel,
    getBlockReason,
    confirm: (snapshot, signal) =>
      confirmUpdate(snapshot, installerNote(platform, channel), signal, options.allowedSenders),
    launch: (path, silent, sha256) =>
      launchDesktopUpdate(path, {
        sha256,
        silent,
        platform,
        channel,
        appImage,
        quit: () => app.quit(),
      }),
  })
  const remoteUpdate = new RemoteUpdate({
    updater,
    prepare: () => updateHost.prepare(),
    release: () => updateHost.release(),
    notify,
  })
  await remoteUpdate.ready
  const { allowedSenders, devUrl, publishingScripts } = options
  const rule = { allowedSenders, devUrl }
  const bridge = registerUpdateBridge({ ...rule, ipc: ipcMain, updater, publishingScripts })
  return { updater, remoteUpdate, channel: bridge }
}

function installerNote(platform: NodeJS.Platform, channel: ReleaseChannelId | undefined): string {
  if (platform !== 'linux') return '更新将退出客户端并打开安装程序。'
  return channel === 'linux-x64-appimage'
    ? '更新将替换当前 AppImage 并重新启动客户端。'
    : '更新将安装新的 deb 包；可能需要输入管理员密码。'
}

async function confirmUpdate(
  { title, notes, release }: UpdateSnapshot,
  note: string,
  signal: AbortSignal,
  consoleWindows: ReadonlySet<number>,
): Promise<boolean> {
  const published = release ? new Date(release.publishedAt).toLocaleString('zh-CN') : ''
  const box: MessageBoxOptions = {
    type: 'info',
    title: title || '客户端更新',
    message: '新版本安装包已校验，是否现在更新？',
    detail: `${notes}\n\n发布时间：${published}\n${note}`,
    buttons: ['现在更新', '稍后更新'],
    defaultId: 1,
    cancelId: 1,
    noLink: true,
    signal,
  }
  // Any other window may be a hidden one, and its box with it.
  const window = findConsoleWindow(consoleWindows)
  const { response } = window
    ? await dialog.showMessageBox(window, box)
    : await dialog.showMessageBox(box)
  return response === 0
}
