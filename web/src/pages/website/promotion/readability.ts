import { keyOf } from '../../../contracts/readers.ts'
import type { ReadabilityReport } from '../../../contracts/website/promotion.ts'

/** Who can mend a failed check. */
export type Guidance = 'account' | 'content' | 'publish' | 'platform'

export const READABILITY_STATE_LABELS = { pass: '通过', fail: '异常', unknown: '未覆盖' } as const
type State = keyof typeof READABILITY_STATE_LABELS

interface ReadabilityItem {
  key: keyof ReadabilityReport
  name: string
  state: State
  fact: string
  guidance?: Guidance
}

const READABILITY_REASON_LABELS = {
  account_inactive: { label: '账号已停用', guidance: 'account' },
  account_expired: { label: '账号已过期', guidance: 'account' },
  website_not_allowed: { label: '官网功能未开通', guidance: 'account' },
  unpublished: { label: '官网尚未发布', guidance: 'publish' },
  http_error: { label: '站点返回错误', guidance: 'platform' },
  redirect: { label: '站点发生跳转', guidance: 'platform' },
  unreachable: { label: '站点无法连接', guidance: 'platform' },
} as const
const NO_REASON = { label: '公开访问失败', guidance: 'platform' } as const

/** `any` is a figure that is told whatever the state. */
type Facts = Partial<Record<State | 'any', string>>

export function readabilityItems(report: ReadabilityReport): ReadabilityItem[] {
  const item = (
    key: keyof ReadabilityReport,
    name: string,
    facts: Facts,
    guidance: Guidance = 'platform',
  ): ReadabilityItem => {
    const { state } = report[key]
    const fact = facts.any ?? facts[state] ?? '本次未能确认'
    return { key, name, state, fact, guidance: state === 'fail' ? guidance : undefined }
  }

  const { reason, httpStatus } = report.reachability
  const failure = keyOf(READABILITY_REASON_LABELS)(reason)
    ? READABILITY_REASON_LABELS[reason]
    : NO_REASON
  const status = reason === 'http_error' && httpStatus ? `（HTTP ${httpStatus}）` : ''
  const blocked = report.robots.blocked.join('、')
  const { textChars, threshold } = report.content
  const length =
    textChars === undefined ? undefined : `正文约 ${textChars} 字（阈值 ${threshold} 字）`
  const { count } = report.jsonLd

  return [
    item(
      'reachability',
      '公开可达性',
      { pass: '首页可公开访问', fail: `${failure.label}${status}` },
      failure.guidance,
    ),
    item('robots', 'robots.txt 爬虫放行', {
      pass: '点名 AI 爬虫均放行',
      fail: blocked ? `未放行：${blocked}` : 'robots.txt 缺失或不可用',
    }),
    item('sitemap', 'sitemap 可达', { pass: 'sitemap 可读取', fail: 'sitemap 缺失或不可用' }),
    item('llms', 'llms.txt', { pass: 'llms.txt 已提供', fail: 'llms.txt 缺失' }),
    item('content', '首页正文可读', { any: length, pass: '正文可读取' }, 'content'),
    item('jsonLd', 'JSON-LD 结构化数据', {
      any: count === undefined ? undefined : `检出 ${count} 处`,
      pass: '已检出',
    }),
  ]
}

export function readabilityFailCount(report: ReadabilityReport): number {
  return readabilityItems(report).filter(({ state }) => state === 'fail').length
}
