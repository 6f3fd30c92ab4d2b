import type { AnswerProcess } from '../../../../contracts/monitoring/monitor-records.ts'
import { citationLabel, tidyAnswerText } from './answer-text.ts'
import { OutsideLink } from './marks.tsx'

const REFERENCE_KINDS: Record<string, string> = { thinking: '思考', search: '检索' }

/** How the engine came to its answer, as far as its page showed it. Belongs in a `vyr-evidence`. */
export function MonitorProcessView({ process }: { process: AnswerProcess }) {
  const thinking = process?.thinking.text ?? ''
  const steps = process?.search.steps ?? []
  const references = process?.references.filter(({ kind }) => kind !== 'answer') ?? []
  const collected = thinking || steps.length > 0 ? '已采集' : '暂未采集到'
  return (
    <>
      <details data-monitor-process>
        <summary>思考与检索过程 · {process ? collected : '旧记录未采集'}</summary>
        <div className="soft grid gap-x-8 gap-y-3 wrap-anywhere wide:grid-cols-[4fr_3fr]">
          <div>
            <h4>网页展示的思考</h4>
            <p className="max-h-120 overflow-y-auto whitespace-pre-line">
              {thinking ? tidyAnswerText(thinking) : '页面未展示或未采集到思考过程。'}
            </p>
            {thinking && process?.thinking.state === 'partial' && (
              <p className="cap text-warning">仅采集到部分过程</p>
            )}
          </div>
          <div>
            <h4>检索步骤</h4>
            {steps.length === 0 && <p>页面未展示或未采集到检索步骤。</p>}
            <ol className="list-decimal pl-5">
              {steps.map((step, index) => (
                <li key={index}>{step}</li>
              ))}
            </ol>
            {process?.search.state === 'partial' && (
              <p className="cap text-warning">仅采集到部分步骤</p>
            )}
          </div>
        </div>
      </details>
      {references.length > 0 && (
        <details>
          <summary>过程参考链接 · {references.length}</summary>
          <ol className="soft list-decimal space-y-1 pl-5">
            {references.map((reference, index) => (
              <li key={index}>
                {REFERENCE_KINDS[reference.kind] ?? reference.kind} ·{' '}
                <OutsideLink url={reference.url}>{citationLabel(reference)}</OutsideLink>
              </li>
            ))}
          </ol>
        </details>
      )}
    </>
  )
}
