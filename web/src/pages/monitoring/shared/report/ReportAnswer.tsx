import type { ReactNode } from 'react'
import type { MonitorResultRow } from '../../../../contracts/monitoring/monitor-records.ts'
import { Chip } from '../../../../ui/status/Chip.tsx'
import { AnswerText } from '../evidence/AnswerText.tsx'
import { AttributionMarks, EngineMark, SentimentBadge } from '../evidence/marks.tsx'
import { BrandHighlight } from './BrandHighlight.tsx'

interface ReportAnswerProps {
  row: MonitorResultRow
  /** Marked in the excerpt. */
  brandName?: string
  /** Beside the verdict, in place of contact exposure and the numbers of citations. */
  marks?: ReactNode
  /** Below the excerpt. */
  children: ReactNode
  /** Below the whole answer. */
  folds?: ReactNode
}

/** One engine's answer in a report: the verdict first, the whole text on request. */
export function ReportAnswer({
  row,
  brandName = '',
  marks = !row.error && <AttributionMarks {...row} />,
  children,
  folds,
}: ReportAnswerProps) {
  return (
    <article className="vyr-evidence wrap-anywhere">
      <div className="mb-3 grid gap-2 last:mb-0">
        <div className="vyr-actions">
          <EngineMark engine={row.engine} />
          <MentionState row={row} />
          {marks}
          {!row.error && (
            <span className="ml-auto flex">
              <SentimentBadge sentiment={row.sentiment} />
            </span>
          )}
        </div>
        <p className={row.error ? 'err' : undefined}>
          <BrandHighlight text={row.error || row.answerSnippet} brand={brandName} />
        </p>
        {children}
      </div>
      {!row.error && (
        <details>
          <summary>完整回答</summary>
          <AnswerText text={row.answer} />
        </details>
      )}
      {folds}
    </article>
  )
}

function MentionState({ row }: { row: MonitorResultRow }) {
  if (row.error) return <Chip tone="danger">执行失败</Chip>
  if (!row.mentioned) return <Chip tone="neutral">未提及</Chip>
  return <Chip tone="success">已提及 · 排名#{row.rank || '-'}</Chip>
}
