import type { EngineAnswer } from '../../../../contracts/monitoring/monitor-records.ts'
import { engineShortLabel } from '../../../../domain/monitor-engines.ts'
import { Chip } from '../../../../ui/status/Chip.tsx'
import type { Attribution } from '../../shared/evidence/answer-attribution.ts'
import { citationLabel } from '../../shared/evidence/answer-text.ts'
import { AnswerText } from '../../shared/evidence/AnswerText.tsx'
import {
  AttributionMarks,
  EngineMark,
  OutsideLink,
  OwnershipLabel,
} from '../../shared/evidence/marks.tsx'
import { MonitorProcessView } from '../../shared/evidence/MonitorProcessView.tsx'

export type AttributedAnswer = EngineAnswer & Attribution

/** Who said it, what it means for the brand, then the evidence. */
export function MonitorResultCard({ result }: { result: AttributedAnswer }) {
  const { engine, error, mentioned, citations, citationOwnership } = result
  return (
    <article className="vyr-evidence" data-monitor-result={engine}>
      <div className="mb-3 grid grid-cols-1 gap-2.5">
        <header className="vyr-actions justify-between">
          <EngineMark engine={engine} name={engineShortLabel(engine)} />
          {error ? (
            <Chip tone="warning">需要关注</Chip>
          ) : (
            <Chip tone="success" look="bare">
              已获取回答
            </Chip>
          )}
        </header>
        {error ? (
          <p className="err">{error}</p>
        ) : (
          <>
            <div className="vyr-actions empty:hidden" data-monitor-attribution>
              {mentioned === true && <Chip tone="success">已提及品牌</Chip>}
              {mentioned === false && <Chip tone="neutral">未提及品牌</Chip>}
              <AttributionMarks {...result} />
            </div>
            <AnswerText text={result.answer} />
          </>
        )}
      </div>
      {citations.length > 0 && (
        <details>
          <summary>回答参考链接 · {citations.length}</summary>
          <ol className="muted list-decimal space-y-1 pl-5">
            {citations.map((citation, index) => (
              <li
                key={index}
                data-monitor-citation-ownership={citationOwnership[index] ?? 'unknown'}
              >
                <div className="flex gap-3">
                  <OwnershipLabel ownership={citationOwnership[index]} />
                  <OutsideLink url={citation.url}>{citationLabel(citation)}</OutsideLink>
                </div>
              </li>
            ))}
          </ol>
        </details>
      )}
      <MonitorProcessView process={result.process} />
    </article>
  )
}
