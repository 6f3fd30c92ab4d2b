import { UserFacingError } from '#bridge/user-facing-error.ts'
import type {
  UpdateBlockReason,
  UpdateStatus,
  UpdateUnsupportedReason,
} from '#bridge/update-channel.ts'

export const STATUS_MESSAGES: Readonly<Record<Exclude<UpdateStatus, 'unsupported'>, string>> = {
  idle: '自动检查更新已开启',
  checking: '正在检查最新版本',
  current: '当前已是最新版本',
  disabled: '暂无可用更新',
  'verifying-cache': '正在校验本地安装包',
  downloading: '正在从网络下载更新',
  'verifying-download': '正在校验下载的安装包',
  ready: '安装包已校验，可以安装更新',
  installing: '正在启动更新安装',
  error: '更新未完成，请检查更新后重试',
}

export const INSTALLER_REUSED_MESSAGE = '已复用本地安装包，无需下载'
export const INSTALL_FAILED_MESSAGE = '更新安装未启动，请检查更新后重试'

export function noRoomError(): UserFacingError {
  return new UserFacingError('UPDATE_NO_ROOM', '磁盘空间不足，无法更新；请清理磁盘后检查更新')
}

export const BLOCK_MESSAGES: Readonly<Record<UpdateBlockReason, string>> = {
  'platform-login-check': '正在检查平台账号登录，更新安装已暂停；请等待检查结束。',
  publishing: '正在发布，更新安装已暂停；请等待当前发布任务结束。',
  monitoring: '正在执行监测，更新安装已暂停；请等待监测任务结束。',
  'platform-window': '平台窗口尚未关闭，请完成操作并关闭平台窗口后安装更新。',
  'native-work': '客户端任务正在处理，请等待当前任务结束后安装更新。',
}

export function desktopUpdateUnsupportedMessage(reason: UpdateUnsupportedReason): string {
  if (reason === 'unpackaged') return '开发运行方式不支持安装更新'
  if (reason === 'platform-unsupported') return '当前系统不支持自动安装更新'
  return '此运行方式不支持安装更新'
}
