import type { ReactNode } from 'react'
import type { MonitorRow } from '../../../contracts/monitoring/monitor-records.ts'
import { AnswerText } from '../shared/evidence/AnswerText.tsx'
import { AttributionMarks, EngineMark, SentimentBadge } from '../shared/evidence/marks.tsx'
import { MentionState } from '../shared/report/MentionState.tsx'
import { BrandHighlight } from './BrandHighlight.tsx'

interface ReportAnswerProps {
  row: MonitorRow
  brandName: string
  /** Below the excerpt. */
  children: ReactNode
  /** Below the whole answer. */
  folds?: ReactNode
}

/** One engine's answer in a report: the verdict first, the whole text on request. */
export function ReportAnswer({ row, brandName, children, folds }: ReportAnswerProps) {
  return (
    <article className="vyr-evidence">
      <div className="mb-3 grid gap-2 last:mb-0">
        <div className="vyr-actions">
          <EngineMark engine={row.engine} />
          <MentionState row={row} />
          {!row.error && (
            <>
              <AttributionMarks {...row} />
              <span className="ml-auto flex">
                <SentimentBadge sentiment={row.sentiment} />
              </span>
            </>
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
