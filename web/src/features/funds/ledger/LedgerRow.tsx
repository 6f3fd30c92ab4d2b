import type { LedgerEntry } from '../../../contracts/funds/ledger.ts'
import { localTime } from '../../../domain/time/local-time.ts'
import type { IconName } from '../../../ui/Icon.tsx'
import { TopicMark } from '../../../ui/layout/IdentityMark.tsx'
import type { LedgerTexts } from './ledger-texts.ts'

const COLORS = { in: 'var(--success)', out: 'var(--danger)', neutral: 'var(--warning)' }

interface LedgerRowProps {
  entry: LedgerEntry
  texts: LedgerTexts
  /** The sign of an entry that leaves the whole as it is. */
  neutralIcon?: IconName
}

export function LedgerRow({ entry, texts, neutralIcon = 'arrow-left-right' }: LedgerRowProps) {
  const { direction, label, reason, changes, quantity, balance, held } = texts
  const icons = { in: 'arrow-down', out: 'arrow-up', neutral: neutralIcon } as const
  const color = COLORS[direction]
  return (
    <li>
      <TopicMark icon={icons[direction]} color={color} />
      <div className="min-w-0 flex-1">
        <div className="flex flex-wrap items-baseline gap-x-3">
          <b>{label}</b>
          <time className="muted cap num" dateTime={entry.createdAt}>
            {localTime(entry.createdAt)}
          </time>
        </div>
        <p className="flex flex-wrap items-baseline gap-x-3">
          {reason && <span className="soft dense wrap-anywhere">{reason}</span>}
          {changes.length > 0 && <span className="muted cap num">{changes.join(' · ')}</span>}
        </p>
      </div>
      <div className="num ml-auto grid flex-none text-right">
        <b style={{ color }}>{quantity}</b>
        <span className="muted cap">{held ? `${balance} · ${held}` : balance}</span>
      </div>
    </li>
  )
}
