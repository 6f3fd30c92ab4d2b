import { asObject, textOr } from '../../../contracts/readers.ts'
import type { ErrorCategory } from '../../../contracts/settings/error-logs.ts'
import { formatBeijingTime } from '../../../domain/time/beijing-time.ts'

const CLIENT_INFO_LABELS = new Map(
  Object.entries({
    clientIp: '客户端 IP',
    collectedAt: '采集时间',
    appVersion: '应用版本',
    buildRevision: '构建版本',
    packaged: '打包运行',
    platform: '操作系统',
    arch: '系统架构',
    os: '系统信息',
    osType: '系统类型',
    osVersion: '系统版本',
    osRelease: '内核版本',
    url: '页面地址',
    language: '语言环境',
    locale: '语言环境',
    online: '网络在线',
    viewport: '视口尺寸',
    userAgent: 'User-Agent',
    runtime: '运行环境',
    electronVersion: 'Electron 版本',
    chromeVersion: 'Chrome 版本',
    nodeVersion: 'Node 版本',
  }),
)

/** The first that matches decides. */
const CATEGORY_WORDS: [ErrorCategory, RegExp][] = [
  ['publishing', /发布|publish|脚本|playwright|平台/iu],
  ['auth', /登录|授权|cookie|凭证|账号/iu],
  ['network', /网络|network|fetch|timeout|连接/iu],
  ['startup', /启动|白屏|加载|startup/iu],
  ['update', /更新|升级|update/iu],
  ['monitor', /监控|查询|monitor/iu],
]

export function guessErrorCategory(text: string): ErrorCategory {
  return CATEGORY_WORDS.find(([, words]) => words.test(text))?.[0] ?? 'other'
}

export function formatLogTime(time: string): string {
  const beijing = formatBeijingTime(time, 'seconds')
  return beijing ? `${beijing.replaceAll('-', '/')}（UTC+8）` : time || '-'
}

export function describeClientInfo(clientInfo: Record<string, unknown>) {
  return Object.entries(clientInfo).map(([name, value]) => ({
    name,
    label: CLIENT_INFO_LABELS.get(name) ?? name,
    text: name === 'collectedAt' ? formatLogTime(textOr(value, '')) : infoText(value),
  }))
}

/** The desktop's own reports are JSON, and name a page bundle that is uploaded after them. */
export function namesPageBundle(logContent: string): boolean {
  try {
    return Boolean(asObject(asObject(JSON.parse(logContent)).event).pageBundle)
  } catch {
    return false
  }
}

function infoText(value: unknown): string {
  if (typeof value === 'boolean') return value ? '是' : '否'
  if (value === null || value === undefined) return ''
  return typeof value === 'string' ? value : JSON.stringify(value)
}
