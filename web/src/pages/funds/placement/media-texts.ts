import type { MediaResource } from '../../../contracts/official-media/catalog.ts'
import type { VerificationTier } from '../../../contracts/official-media/labels.ts'
import type { MediaVerification } from '../../../contracts/official-media/media-profile.ts'
import { dotted } from '../../../domain/text/phrases.ts'

/** Buyers read milder names for the tiers than the platform does in its catalogue. */
export const TIER_DISPLAY_LABELS: Readonly<Record<VerificationTier, string>> = {
  official: '权威官媒',
  portal: '主流门户',
  subaccount: '平台专栏号',
  general: '行业网媒',
  risk: '长尾资讯',
}

const TIER_DESCRIPTIONS: Readonly<Record<VerificationTier, string>> = {
  official: '高权威官方信源，适合品牌背书与核心 AI 引用',
  portal: '知名商业门户主站，适合品牌曝光与行业传播',
  subaccount: '媒体平台入驻专栏或自媒体号，适合多渠道内容补充',
  general: '垂直行业与综合资讯网站，适合常规内容投放',
  risk: '适合低成本基础覆盖与长尾铺量',
}

const BADGE_DISPLAY_LABELS = new Map([
  ['央媒官网', '央媒主站'],
  ['省市党媒', '省市官媒'],
  ['政务高校', '政务高校'],
  ['正规门户', '主流门户'],
  ['入驻自媒体号', '平台专栏号'],
  ['未核验网媒', '行业网媒'],
  ['非单站直链', '专题/合集'],
  ['异常/站群特征', '长尾资讯'],
])

/** Self-media aren't ranked as sources. */
export function shownVerification(medium: MediaResource): MediaVerification | undefined {
  return medium.category === 'wemedia' ? undefined : medium.verification
}

export function sourceTierLabel({ badge, tier }: MediaVerification): string {
  return BADGE_DISPLAY_LABELS.get(badge) ?? TIER_DISPLAY_LABELS[tier]
}

export function sourceTierTooltip(verification: MediaVerification): string {
  return dotted(sourceTierLabel(verification), TIER_DESCRIPTIONS[verification.tier])
}

/** Advice for an order that holds media of little weight; else empty. */
export function tierAdvice(media: readonly MediaResource[]): string {
  const holds = (tier: VerificationTier) =>
    media.some((medium) => shownVerification(medium)?.tier === tier)
  const advice = '如需更高的权威性和 AI 引用权重，建议搭配权威官媒或主流门户。'
  if (holds('risk') && holds('subaccount')) {
    return `所选媒体含长尾资讯和平台专栏号，适合长尾铺量与多渠道基础覆盖；${advice}`
  }
  if (holds('risk')) return `所选媒体含长尾资讯，适合低成本的长尾基础覆盖；${advice}`
  return holds('subaccount') ? `所选媒体含平台专栏号，适合多渠道基础覆盖；${advice}` : ''
}

export function nameWithPlacement(name: string, placement?: { label: string }): string {
  return placement ? `${name}（${placement.label}）` : name
}

/** Where a medium is found, and which engines read it. */
export function reachText(medium: MediaResource): string {
  const { portal, ai } = medium.profile
  const domain = shownVerification(medium)?.domain
  return dotted(domain, portal === '以上都不是' ? '' : portal, ai.join('、'))
}

export function platformAndFields({ platform, profile }: MediaResource): string {
  const names = new Set([platform === '自媒体' ? '' : platform, ...profile.channels])
  return [...names].filter(Boolean).join('、') || platform || '—'
}

export function formatCompactCount(count: number): string {
  if (count <= 0) return '—'
  if (count < 10_000) return String(count)
  const [size, unit] = count < 100_000_000 ? [10_000, '万'] : [100_000_000, '亿']
  return (count / size).toFixed(1).replace(/\.0$/u, '') + unit
}

export function formatLeadTime(minutes: number | null): string {
  if (!minutes) return '—'
  const parts = [
    [Math.floor(minutes / 1440), '天'],
    [Math.floor((minutes % 1440) / 60), '小时'],
    [minutes % 60, '分'],
  ] as const
  return parts.map(([count, unit]) => (count > 0 ? `${count}${unit}` : '')).join('')
}
