import type { ReactNode } from 'react'
import type { Ownership } from '../../../../contracts/monitoring/monitor-records.ts'
import { engineColor, engineLabel } from '../../../../domain/monitor-engines.ts'
import { safeHref } from '../../../../domain/web-address.ts'
import { EngineTag } from '../../../../ui/layout/IdentityMark.tsx'
import { Chip, type Tone } from '../../../../ui/status/Chip.tsx'
import { SENTIMENT_LABELS } from '../report/report-rows.ts'
import type { Attribution } from './answer-attribution.ts'

// The small signs that stand with an answer wherever one is shown.

export function EngineMark({
  engine,
  name = engineLabel(engine),
}: {
  engine: string
  name?: string
}) {
  return <EngineTag name={name} color={engineColor(engine)} />
}

const SENTIMENT_TONES: Record<string, Tone> = { positive: 'success', negative: 'danger' }

export function SentimentBadge({ sentiment }: { sentiment: string }) {
  const label = SENTIMENT_LABELS[sentiment]
  return label && <Chip tone={SENTIMENT_TONES[sentiment] ?? 'neutral'}>{label}</Chip>
}

const CITATION_OWNERSHIP_LABELS = {
  own: { label: '自家官网', color: 'text-accent' },
  third_party: { label: '第三方', color: 'text-warning' },
  unknown: { label: '未分类', color: 'muted' },
}

export function OwnershipLabel({ ownership = 'unknown' }: { ownership?: Ownership }) {
  const { label, color } = CITATION_OWNERSHIP_LABELS[ownership]
  return <span className={`inline-block min-w-[4em] flex-none ${color}`}>{label}</span>
}

const CONTACT_KIND_LABELS: Record<string, string> = {
  phone: '电话',
  wechat: '微信',
  website: '官网',
  domain: '域名',
}

/** Contact exposure and the numbers of citations, each only when there is any. */
export function AttributionMarks(answer: Omit<Attribution, 'citationOwnership'>) {
  const { contactExposed, contactHits, ownCitationCount, thirdPartyCitationCount } = answer
  const kinds = contactHits.map(({ kind }) => CONTACT_KIND_LABELS[kind] ?? kind).join('/')
  const hits = contactHits.map(({ kind, value }) => `${kind}:${value}`).join(' · ')
  return (
    <>
      {contactExposed && (
        <Chip tone="success" title={hits || undefined} data-monitor-contact-exposure>
          联系方式曝光{kinds && ` · ${kinds}`}
        </Chip>
      )}
      {ownCitationCount > 0 && (
        <span className="dense soft" data-monitor-own-citations>
          自家引用 <b>{ownCitationCount}</b>
        </span>
      )}
      {thirdPartyCitationCount > 0 && (
        <span className="dense soft" data-monitor-third-citations>
          第三方引用 <b>{thirdPartyCitationCount}</b>
        </span>
      )}
    </>
  )
}

/** A link to an address that came from outside. One that may not be opened stays text. */
export function OutsideLink({ url, children }: { url: string; children: ReactNode }) {
  const href = safeHref(url)
  if (!href) return <span className="min-w-0 wrap-anywhere">{children}</span>
  return (
    <a className="min-w-0 wrap-anywhere" href={href} target="_blank" rel="noreferrer">
      {children}
    </a>
  )
}
