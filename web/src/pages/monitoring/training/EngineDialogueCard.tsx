import type { DialogueTurn, EngineDialogue } from '../../../contracts/monitoring/training.ts'
import { Chip, type Tone } from '../../../ui/status/Chip.tsx'
import { EngineMark, OutsideLink } from '../shared/evidence/marks.tsx'
import { Tags } from './Tags.tsx'
import { trainingOutcomeBadge } from './training-outcome.ts'

const TRAINING_STOP_REASONS: Record<string, string> = {
  verified_admitted: '已承认全部条件 · 复验通过',
  conditions_satisfied: '已承认全部条件（提前达标）',
  max_turns_reached: '已达轮次上限',
  verify_failed: '曾承认 · 换问法复验未通过',
  fresh_check_failed: '同会话已承认 · 新会话未复现',
  script_completed: '预设剧本已执行完毕',
  failed: '执行失败',
  cancelled: '已停止',
}

const TRAINING_PROMPT_SOURCES: Record<string, string> = {
  initial: '首轮提问',
  ai: 'AI 智能追问',
  script: '预设剧本追问',
  verify_followup: '同会话换问法复验',
  verify_fresh: '新会话空白复测',
}

const TRAINING_VERDICTS: Record<string, { label: string; tone: Tone }> = {
  satisfied: { label: '已全部承认', tone: 'success' },
  partial: { label: '部分承认', tone: 'info' },
  unsatisfied: { label: '尚未承认', tone: 'warning' },
}

const CITATIONS_SHOWN = 5

/** One engine's dialogue, turn by turn, with what the judge found. */
export function EngineDialogueCard({ result }: { result: EngineDialogue }) {
  const [label, tone] = trainingOutcomeBadge(result)
  const stopReason = TRAINING_STOP_REASONS[result.stopReason]
  const summary = result.finalEvaluation?.summary
  return (
    <article className="vyr-evidence dense grid grid-cols-1 gap-2 wrap-anywhere">
      <header className="vyr-actions">
        <EngineMark engine={result.engine} />
        <Chip tone={tone}>{label}</Chip>
        <span className="cap muted mr-auto">{stopReason !== label && stopReason}</span>
        {result.engineUrl && <OutsideLink url={result.engineUrl}>会话来源地址</OutsideLink>}
      </header>
      {summary && (
        <p>
          <b>裁判总结：</b>
          {summary}
        </p>
      )}
      {result.error && <p className="err">错误：{result.error}</p>}
      {result.turns.map((turn, index) => (
        <Turn key={index} turn={turn} />
      ))}
    </article>
  )
}

function Turn({ turn }: { turn: DialogueTurn }) {
  const { evaluation, citations } = turn
  const verdict = TRAINING_VERDICTS[evaluation?.verdict ?? '']
  return (
    <section className="-mx-4.5 mt-1 grid grid-cols-1 gap-1.5 border-t border-line px-4.5 pt-3">
      <div className="vyr-actions">
        <h3 className="mr-auto font-semibold">
          第 {turn.turnIndex} 轮 · {TRAINING_PROMPT_SOURCES[turn.promptSource] ?? turn.promptSource}
        </h3>
        {turn.creditCost > 0 && <Chip look="text">-{turn.creditCost} 算力</Chip>}
        {verdict && <Chip tone={verdict.tone}>裁判：{verdict.label}</Chip>}
        <Chip tone={turn.mentioned ? 'success' : 'warning'}>
          {turn.mentioned ? '已提及品牌/官网' : '未提及'}
        </Chip>
      </div>
      <p>
        <span className="muted">提问：</span>
        {turn.question}
      </p>
      {turn.reasoning && <p className="cap muted">引导切入点：{turn.reasoning}</p>}
      <p className="max-h-120 overflow-y-auto border-l-2 border-line-strong pl-3 whitespace-pre-wrap">
        <span className="muted">AI 回答：</span>
        {turn.answer}
      </p>
      {evaluation && (
        <>
          {evaluation.summary && (
            <p>
              <span className="muted">本轮验收结论：</span>
              {evaluation.summary}
            </p>
          )}
          <Tags
            label="已承认："
            texts={evaluation.matchedConditions}
            colors="bg-success-soft text-success"
          />
          <Tags
            label="仍缺失："
            texts={evaluation.missingConditions}
            colors="bg-warning-soft text-warning"
          />
          <Tags
            label="偏差/混淆："
            texts={evaluation.contradictions}
            colors="bg-danger-soft text-danger"
          />
        </>
      )}
      {citations.length > 0 && (
        <p className="vyr-actions cap">
          <span className="muted">引用 ({citations.length})：</span>
          {citations.slice(0, CITATIONS_SHOWN).map(({ title, url }, index) => (
            <OutsideLink key={index} url={url}>
              {title || url}
            </OutsideLink>
          ))}
        </p>
      )}
    </section>
  )
}
