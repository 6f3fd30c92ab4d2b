import {
  readEngineDialogue,
  type TrainingRunRecord,
} from '../../../contracts/monitoring/training.ts'
import { localTime } from '../../../domain/time/local-time.ts'
import { Select } from '../../../ui/controls/Field.tsx'
import { Card } from '../../../ui/layout/Card.tsx'
import { EngineDialogueCard } from './EngineDialogueCard.tsx'
import { countSatisfiedEngines } from './training-outcome.ts'
import type { Training } from './use-training.ts'

const TRAINING_RUN_STATUS_LABELS: Record<string, string> = {
  running: '对话引导中',
  completed: '已完成',
  partial: '部分完成',
  failed: '未完成',
  cancelled: '已停止',
}

const statusLabel = ({ status }: TrainingRunRecord) => TRAINING_RUN_STATUS_LABELS[status] ?? status

export function TrainingHistory({
  training: { runs, run, live, selectRun },
}: {
  training: Training
}) {
  // This computer knows more of its own run than the service does yet.
  const showsLive = live && (!run || live.runId === run.id || live.busy)
  const results = showsLive
    ? live.engineResults.map(readEngineDialogue)
    : (run?.engineResults ?? [])
  return (
    <Card
      data-training-history
      title="多轮对话实录与效果归档"
      description="云端持久化保存每次训练的逐轮对话提问、大模型追问理由与 AI 引擎实时回答"
      actions={
        run && (
          <Select
            small
            className="max-w-80"
            aria-label="选择训练记录"
            value={run.id}
            onChange={(event) => selectRun(event.target.value)}
          >
            {runs.map((record) => (
              <option
                key={record.id}
                value={record.id}
              >{`${localTime(record.startedAt)} · ${record.brandName} · ${statusLabel(record)}`}</option>
            ))}
          </Select>
        )
      }
    >
      {run && (
        <p className="vyr-subbar soft num gap-x-6 py-2.5">
          <span>
            状态：<b>{statusLabel(run)}</b>
          </span>
          <span>
            总对话轮次：<b>{run.totalTurns} 轮</b>
          </span>
          <span>
            条件达标引擎：
            <b>
              {countSatisfiedEngines(run.engineResults)} / {run.engines.length}
            </b>
          </span>
          <span>
            品牌提及引擎：
            <b>
              {run.guidedMentionCount} / {run.engines.length}
            </b>
          </span>
          <span>
            消耗算力：<b>{run.creditCost}</b>
          </span>
        </p>
      )}
      <div className="vyr-card-body grid grid-cols-1 gap-3">
        {results.length === 0 && <p className="dense muted">暂无多轮引导对话记录。</p>}
        {results.map((result) => (
          <EngineDialogueCard key={result.engine} result={result} />
        ))}
      </div>
    </Card>
  )
}
