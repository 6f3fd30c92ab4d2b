import type { ReactNode } from 'react'
import type { KeptAnswer } from '../../../contracts/monitoring/optimization-plans.ts'
import { localTime } from '../../../domain/time/local-time.ts'
import { Chip, type Tone } from '../../../ui/status/Chip.tsx'
import { tidyAnswerText } from '../shared/evidence/answer-text.ts'
import { OutsideLink } from '../shared/evidence/marks.tsx'

interface KeptAnswerViewProps {
  /** Whose answer it is, or which side of a comparison. */
  heading: ReactNode
  /** In the words of the place where it stands. */
  state: string
  answer?: KeptAnswer
}

/** An answer as the evidence for an insight, a plan or a retest. */
export function KeptAnswerView({ heading, state, answer }: KeptAnswerViewProps) {
  return (
    <div className="vyr-evidence dense grid grid-cols-1 content-start gap-2 wrap-anywhere">
      <div className="vyr-actions">
        {heading}
        <Chip tone={toneOf(answer)}>{state}</Chip>
        <span className="cap muted num ml-auto">{localTime(answer?.observedAt)}</span>
      </div>
      {answer?.error && <p className="err">{answer.error}</p>}
      {answer && !answer.error && (
        <p className="max-h-120 overflow-y-auto whitespace-pre-line">
          {tidyAnswerText(answer.answer)}
        </p>
      )}
      {answer && answer.citations.length > 0 && (
        <ol className="muted list-decimal pl-5">
          {answer.citations.map(({ title, url }, index) => (
            <li key={index}>
              <OutsideLink url={url}>{title || url}</OutsideLink>
            </li>
          ))}
        </ol>
      )}
    </div>
  )
}

export function mentionText({ error, mentioned }: KeptAnswer): string {
  if (error) return '执行失败'
  return mentioned ? '已提及品牌' : '未识别到品牌提及'
}

function toneOf(answer?: KeptAnswer): Tone {
  if (answer?.error) return 'danger'
  return answer?.mentioned ? 'success' : 'neutral'
}
