import type { MediaResource } from '../../../contracts/official-media/catalog.ts'
import { classNames } from '../../../ui/class-names.ts'
import type { Column } from '../../../ui/lists/DataTable.tsx'
import { Chip } from '../../../ui/status/Chip.tsx'
import { V_BADGE_LABELS, YES_NO_LABELS } from './facet-options.ts'
import {
  formatCompactCount,
  formatLeadTime,
  platformAndFields,
  shownVerification,
  sourceTierLabel,
  sourceTierTooltip,
} from './media-texts.ts'

type MediaColumn = Column<MediaResource>

const GOOD_PUBLISH_RATE = 90
const STRONG_WEIGHT = 5

const TERMS: MediaColumn[] = [
  { title: '地区', render: ({ area }) => area || '—' },
  { title: '内链', render: ({ profile }) => yesNoMark(profile.link) },
  { title: '联系方式', render: ({ profile }) => yesNoMark(profile.contact) },
  {
    title: '出稿率',
    end: true,
    render: ({ profile: { publishRate } }) =>
      publishRate === null ? '—' : mark(`${publishRate}%`, publishRate >= GOOD_PUBLISH_RATE),
  },
]

const REMARK: MediaColumn = {
  title: '备注',
  render: ({ remark }) => (
    <p className="soft cap line-clamp-2 min-w-32 whitespace-normal" title={remark || undefined}>
      {remark || '—'}
    </p>
  ),
}

/** The facts after a medium's name and price: of news and overseas media. */
export const NEWS_COLUMNS: readonly MediaColumn[] = [
  { title: '频道类型', render: ({ profile }) => wrapped(profile.channels.join('、') || '—') },
  {
    title: '收录',
    render: ({ profile: { inclusion } }) => mark(inclusion || '—', inclusion.startsWith('包')),
  },
  ...TERMS,
  { title: '出稿速度', render: ({ profile }) => formatLeadTime(profile.publishMinutes) },
  { title: '电脑权重', render: ({ profile }) => weightBar(profile.pcWeight) },
  { title: '移动权重', render: ({ profile }) => weightBar(profile.mobileWeight) },
  REMARK,
]

export const SELF_MEDIA_COLUMNS: readonly MediaColumn[] = [
  { title: '平台 / 领域', render: (medium) => wrapped(platformAndFields(medium)) },
  { title: '粉丝数', end: true, render: ({ profile }) => audience(profile.fans) },
  { title: '平均阅读', end: true, render: ({ profile }) => audience(profile.reading) },
  { title: '认证', render: certificates },
  ...TERMS,
  {
    title: '截稿时间',
    render: ({ profile }) => profile.deadline || formatLeadTime(profile.publishMinutes),
  },
  REMARK,
]

export function TierChip({ medium }: { medium: MediaResource }) {
  const verification = shownVerification(medium)
  if (!verification) return null
  return (
    <Chip className="mr-1.5" title={sourceTierTooltip(verification)}>
      {sourceTierLabel(verification)}
    </Chip>
  )
}

function certificates({ profile: { official, vFlag } }: MediaResource) {
  if (official !== 'yes' && !vFlag) return '—'
  return (
    <div className="grid justify-items-start gap-1">
      {official === 'yes' && <Chip title="含企业蓝V、品牌官号及机构媒体账号">官方/机构</Chip>}
      {vFlag !== 0 && <Chip>{V_BADGE_LABELS[vFlag]}</Chip>}
    </div>
  )
}

function weightBar(weight: number) {
  const isStrong = weight >= STRONG_WEIGHT
  return (
    <span className={classNames('vyr-weight', isStrong && 'is-strong')} title={`权重 ${weight}`}>
      <progress className="vyr-progress" max={10} value={weight} aria-hidden="true" />
      {weight}
    </span>
  )
}

function audience(count: number) {
  return <span title={count > 0 ? String(count) : undefined}>{formatCompactCount(count)}</span>
}

function yesNoMark(answer: '' | 'yes' | 'no') {
  return mark(answer ? YES_NO_LABELS[answer] : '—', answer === 'yes')
}

function mark(text: string, isGood: boolean) {
  return <span className={isGood ? 'text-success' : 'muted'}>{text}</span>
}

/** A list of names, which breaks between them. */
function wrapped(names: string) {
  return <p className="break-keep whitespace-normal">{names}</p>
}
