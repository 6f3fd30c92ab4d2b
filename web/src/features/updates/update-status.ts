import { isRevision } from '#bridge/identifiers.ts'
import type { UpdateBlockReason, UpdateSnapshot, UpdateStatus } from '#bridge/update-channel.ts'
import { formatBeijingTime } from '../../domain/time/beijing-time.ts'
import type { IconName } from '../../ui/Icon.tsx'

export type UpdateCommand = 'check' | 'install'

/** What the user asked for last, beside what the host does by itself. */
export interface CommandState {
  pending?: UpdateCommand
  /** Why the last command failed. */
  error: string
}

export interface UpdateView {
  entryTitle: string
  entrySubtitle: string
  entryAriaLabel: string
  tone: 'quiet' | 'ready' | 'waiting' | 'error'
  /** Missing while something turns. */
  icon?: IconName
  busy: boolean
  /** Why the ready update can't be installed now; else empty. */
  blocked: string
  statusLabel: string
  message: string
  currentSummary: string
  latestSummary: string
  installed: Build
  latest?: Build
  /** The version information as it is given to support. */
  copyText: string
}

interface Build {
  version: string
  /** Empty unless it is known. */
  revision: string
  publishedFull: string
  publishedShort: string
}

const STATUS_LABELS: Readonly<Record<UpdateStatus, string>> = {
  idle: '自动更新已开启',
  checking: '正在检查更新',
  current: '已是最新版本',
  disabled: '暂无可用更新',
  'verifying-cache': '正在校验安装包',
  downloading: '正在下载更新',
  'verifying-download': '正在校验安装包',
  ready: '更新已就绪',
  installing: '正在启动安装',
  error: '更新未完成',
  unsupported: '当前运行方式不支持更新',
}

const BLOCK_LABELS: Readonly<Record<UpdateBlockReason, string>> = {
  publishing: '等待发布结束',
  monitoring: '等待监测结束',
  'platform-login-check': '等待登录检查结束',
  'platform-window': '请先关闭平台窗口',
  'native-work': '等待任务结束',
}

const BUSY: readonly UpdateStatus[] = [
  'checking',
  'verifying-cache',
  'downloading',
  'verifying-download',
  'installing',
]
/** A release that the host is fetching or has fetched. */
const HAS_UPDATE: readonly UpdateStatus[] = [
  'verifying-cache',
  'downloading',
  'verifying-download',
  'ready',
  'installing',
]

/** What is known before the host has answered. */
export const UNKNOWN_UPDATE: UpdateSnapshot = {
  status: 'idle',
  progress: 0,
  message: '',
  checkedAt: '',
  release: null,
  title: '',
  notes: '',
  supported: true,
  installedVersion: '',
  installedRevision: '',
  installedPublishedAt: '',
  blockedReason: null,
  downloadHistory: [],
}

export function describeUpdateStatus(
  snapshot: UpdateSnapshot,
  { pending, error }: CommandState,
): UpdateView {
  const { status, release, blockedReason } = snapshot
  const blocked = status === 'ready' && blockedReason ? BLOCK_LABELS[blockedReason] : ''
  const busy = pending !== undefined || BUSY.includes(status)
  const failed = error !== '' || status === 'error'
  const commandLabel = describeCommand({ pending, error }, blocked)
  const statusLabel = commandLabel || STATUS_LABELS[status]

  const installed = describeBuild(
    snapshot.installedVersion,
    snapshot.installedRevision,
    snapshot.installedPublishedAt,
  )
  const latest =
    release && HAS_UPDATE.includes(status)
      ? describeBuild(release.version, release.revision, release.publishedAt)
      : undefined
  const latestFacts = latest
    ? given(published(latest.publishedFull), sizeText(release?.bytes ?? 0))
    : []

  const isActive = busy || failed || status === 'ready'

  return {
    entryTitle: isActive ? commandLabel || activeTitle(snapshot) : '客户端版本',
    entrySubtitle: isActive
      ? activeSubtitle(installed, latest)
      : quietSubtitle(installed, status, statusLabel),
    entryAriaLabel: `${installedLabel(installed)} · ${statusLabel}`,
    tone: chooseTone(status, blocked !== '', failed),
    icon: busy ? undefined : chooseIcon(status, blocked !== '', failed),
    busy,
    blocked,
    statusLabel,
    message: describeMessage(snapshot, { pending, error }),
    currentSummary: withDetails(installed.version, given(published(installed.publishedFull)), ''),
    latestSummary: latest ? withDetails(latest.version, latestFacts, ' · ') : '',
    installed,
    latest,
    copyText: describeVersions(installed, statusLabel, latest, latestFacts),
  }
}

function describeVersions(
  installed: Build,
  statusLabel: string,
  latest: Build | undefined,
  latestFacts: string[],
): string {
  const lines = {
    当前版本: installed.version || '未知',
    发布时间: installed.publishedFull && `${installed.publishedFull}（北京时间）`,
    构建版本: installed.revision,
    更新状态: statusLabel,
    最新版本: latest && given(latest.version, ...latestFacts).join(' · '),
    最新构建: latest?.revision,
  }
  return Object.entries(lines)
    .filter(([, value]) => value)
    .map(([label, value]) => `${label}：${value}`)
    .join('\n')
}

/** What the user is told about the last command; it matters more than the host's own state. */
function describeCommand({ pending, error }: CommandState, blocked: string): string {
  if (error) return '更新未完成'
  if (pending === 'install') return '正在准备安装'
  if (blocked) return blocked
  return pending === 'check' ? '正在检查更新' : ''
}

function describeMessage({ message }: UpdateSnapshot, { pending, error }: CommandState): string {
  if (error) return error
  if (pending === 'install') {
    return '正在核验安装包，请稍候；确认窗口出现后选择「现在更新」。'
  }
  return message || '自动检查更新已开启'
}

function activeTitle({ status, progress }: UpdateSnapshot): string {
  if (status === 'downloading') return `正在下载 ${progress}%`
  return status === 'ready' ? '有新版本可安装' : STATUS_LABELS[status]
}

function activeSubtitle(installed: Build, latest: Build | undefined): string {
  return latest?.publishedShort ? `新版 ${latest.publishedShort}` : describeVersionLine(installed)
}

function quietSubtitle(installed: Build, status: UpdateStatus, statusLabel: string): string {
  const line = describeVersionLine(installed)
  if (!line) return statusLabel
  return status === 'current' && !installed.publishedShort ? `${line} · 已是最新` : line
}

function chooseTone(status: UpdateStatus, isBlocked: boolean, failed: boolean): UpdateView['tone'] {
  if (isBlocked) return 'waiting'
  if (failed) return 'error'
  return status === 'ready' ? 'ready' : 'quiet'
}

function chooseIcon(status: UpdateStatus, isBlocked: boolean, failed: boolean): IconName {
  if (isBlocked) return 'clock'
  if (failed) return 'triangle-alert'
  return status === 'current' ? 'circle-check' : 'download'
}

function describeBuild(version: string, revision: string, publishedAt: string): Build {
  const name = version.trim()
  return {
    version: name === '' || name.startsWith('v') ? name : `v${name}`,
    revision: isRevision(revision) ? revision : '',
    publishedFull: formatBeijingTime(publishedAt),
    publishedShort: formatBeijingTime(publishedAt, 'short'),
  }
}

function describeVersionLine({ version, publishedShort }: Build): string {
  return version ? given(version, publishedShort).join(' · ') : published(publishedShort)
}

function installedLabel({ version, revision, publishedFull }: Build): string {
  const details = given(published(publishedFull), revision && `构建 ${revision.slice(0, 7)}`)
  const description = withDetails(version, details, '，')
  return description ? `客户端版本：${description}` : '客户端更新'
}

function sizeText(bytes: number): string {
  if (bytes <= 0) return ''
  const kib = bytes / 1024
  return kib < 1024 ? `${Math.max(1, Math.round(kib))} KB` : `约 ${Math.round(kib / 1024)} MB`
}

const published = (time: string): string => time && `${time} 发布`

const given = (...parts: string[]): string[] => parts.filter(Boolean)

/** "v1.2（…，…）", or the details alone where no version is known. */
function withDetails(version: string, details: string[], separator: string): string {
  const text = details.join(separator)
  return version && text ? `${version}（${text}）` : version || text
}
