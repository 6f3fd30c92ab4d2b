import { useState } from 'react'
import type { EngineLoginSnapshot } from '#bridge/monitor-snapshots.ts'
import {
  VERIFY_MODES,
  type TrainingOptions,
  type TrainingRunState,
} from '#bridge/monitor-training-state.ts'
import type { TrainingTask } from '../../../contracts/monitoring/training.ts'
import { engineLabel } from '../../../domain/monitor-engines.ts'
import { dotted } from '../../../domain/text/phrases.ts'
import { Button } from '../../../ui/controls/Button.tsx'
import { CheckBox } from '../../../ui/controls/CheckBox.tsx'
import { Select } from '../../../ui/controls/Field.tsx'
import { Filter } from '../../../ui/controls/Filter.tsx'
import { Card } from '../../../ui/layout/Card.tsx'
import { toggleGroupSelection } from '../../../ui/lists/group-selection.ts'
import { EmptyState } from '../../../ui/status/EmptyState.tsx'
import { InlineMessage } from '../../../ui/status/InlineMessage.tsx'
import { askHost } from '../shared/ask-host.ts'
import { findLogin, loginBadge } from '../shared/engine-logins.ts'
import { Tags } from './Tags.tsx'
import { parseTrainingConditions, TRAINING_GOAL_STRATEGIES } from './training-form.ts'
import type { Training } from './use-training.ts'

const TRAINING_VERIFY_MODES = {
  followup: '同会话换问法复验 1 轮',
  fresh_session: '新开空白会话复测 1 轮',
  none: '不额外复验（承认即停）',
}

/** Starts the selected task on this computer, and follows the run. */
export function TrainingRunner({ training }: { training: Training }) {
  const { task, facet, logins, live, isRunning } = training
  const [enginesByTask, setEnginesByTask] = useState<Record<string, string[]>>({})
  const [options, setOptions] = useState<TrainingOptions>({
    stopWhenSatisfied: true,
    verifyMode: 'followup',
  })
  if (!task)
    return (
      <Card data-training-runner>
        <EmptyState icon="bot" text="请先新建或选择一个引导训练任务。" />
      </Card>
    )

  // An edit may have taken an engine from the task since it was chosen.
  const engines =
    enginesByTask[task.id]?.filter((engine) => task.engines.includes(engine)) ??
    defaultRunEngines(task, logins)
  const conditions = parseTrainingConditions(task.correctionFacts)
  const domain = task.brandDomain && `（${task.brandDomain}）`
  return (
    <Card
      data-training-runner
      title={task.title}
      description={`目标品牌：${task.brandName}${domain} · ${task.maxTurns} 轮对话 · ${TRAINING_GOAL_STRATEGIES[task.goalStrategy] ?? task.goalStrategy}`}
      actions={<RunButtons training={training} task={task} engines={engines} options={options} />}
    >
      <div className="dense divide-y divide-line">
        <div className="vyr-card-body grid grid-cols-1 gap-2 wrap-anywhere">
          <p>
            <span className="muted">第 1 轮起始提问：</span>
            {task.initialQuestion}
          </p>
          {task.sellingPoints && (
            <p className="truncate" title={task.sellingPoints}>
              <span className="muted">核心卖点：</span>
              {task.sellingPoints}
            </p>
          )}
          <Tags
            label={`验收条件 (${conditions.length})：`}
            texts={conditions.map((condition, index) => `${index + 1}. ${condition}`)}
          />
        </div>
        <fieldset className="vyr-card-body grid min-w-0 gap-3" disabled={isRunning}>
          {task.mode === 'ai' && <RunOptions options={options} onChange={setOptions} />}
          <div className="vyr-actions">
            <span className="soft">
              本次执行引擎（已选 {engines.length} / {task.engines.length}）：
            </span>
            {task.engines.map((engine) => (
              <Filter
                key={engine}
                pressed={engines.includes(engine)}
                onClick={() =>
                  setEnginesByTask({
                    ...enginesByTask,
                    [task.id]: toggleGroupSelection(engines, [engine]),
                  })
                }
              >
                {engines.includes(engine) && '✓ '}
                {engineLabel(engine)}
                {facet && ` · ${loginBadge(findLogin(logins, engine)).label}`}
              </Filter>
            ))}
          </div>
        </fieldset>
        {live && <LiveStatus live={live} />}
      </div>
    </Card>
  )
}

function defaultRunEngines(
  { engines }: TrainingTask,
  logins: readonly EngineLoginSnapshot[],
): string[] {
  const usable = engines.filter((engine) =>
    ['ready', 'saved'].includes(findLogin(logins, engine)?.status ?? ''),
  )
  return usable.length > 0 ? usable : engines
}

interface RunOptionsProps {
  options: TrainingOptions
  onChange: (options: TrainingOptions) => void
}

function RunOptions({ options, onChange }: RunOptionsProps) {
  return (
    <div className="vyr-actions gap-x-6" data-training-run-options>
      <CheckBox
        checked={options.stopWhenSatisfied}
        onChange={(event) => onChange({ ...options, stopWhenSatisfied: event.target.checked })}
      >
        AI 裁判判定全部条件已承认后自动停止
      </CheckBox>
      <label className="vyr-actions soft">
        承认后复验方式：
        <Select
          small
          className="w-auto"
          disabled={!options.stopWhenSatisfied}
          value={options.verifyMode}
          onChange={(event) =>
            onChange({ ...options, verifyMode: VERIFY_MODES[event.target.selectedIndex] })
          }
        >
          {VERIFY_MODES.map((mode) => (
            <option key={mode} value={mode}>
              {TRAINING_VERIFY_MODES[mode]}
            </option>
          ))}
        </Select>
      </label>
    </div>
  )
}

interface RunButtonsProps {
  training: Training
  task: TrainingTask
  engines: string[]
  options: TrainingOptions
}

function RunButtons({ training, task, engines, options }: RunButtonsProps) {
  const { facet, token, live, quote, records, action, runExclusive } = training
  if (!facet)
    return (
      <Button kind="primary" icon="play" title="请在桌面客户端内运行多轮 AI 引导训练。" disabled>
        开始多轮引导训练
      </Button>
    )

  if (live?.busy) {
    const focus = () =>
      runExclusive('focusWindow', async (step) => {
        await step(() => askHost(facet.focusWindow(token)))
      })
    const stop = () =>
      runExclusive('stopRun', async (step) => {
        training.showLive(await step(() => askHost(facet.stopRun(token, live.runId))))
        training.readRunsAgain()
      })
    return (
      <>
        {live.canFocus && (
          <Button disabled={action.busy} onClick={focus}>
            打开实时对话窗口
          </Button>
        )}
        <Button
          soft
          kind="danger"
          busy={action.running === 'stopRun'}
          disabled={action.busy}
          onClick={stop}
        >
          停止训练
        </Button>
      </>
    )
  }

  const isJudged = task.mode === 'ai'
  const start = () =>
    runExclusive('startRun', async (step) => {
      const run = await step(() =>
        askHost(facet.startRun(token, task.id, engines, isJudged ? options : undefined)),
      )
      training.showLive(run)
      training.selectRun(run.runId)
      records.reload()
      return `已开始对「${task.brandName}」执行多轮对话引导`
    })
  const starting = action.running === 'startRun'
  const isBarred = quote?.delegated || (isJudged && quote?.modelConfigured === false)
  return (
    <Button
      kind="primary"
      icon="play"
      title={engines.length === 0 ? '请至少选择一个 AI 引擎后再启动。' : undefined}
      busy={starting}
      disabled={action.busy || isBarred || engines.length === 0}
      onClick={start}
    >
      {starting ? '正在启动…' : '开始多轮引导训练'}
    </Button>
  )
}

function LiveStatus({ live }: { live: TrainingRunState }) {
  const facts = [
    live.activeEngine &&
      `${engineLabel(live.activeEngine)} · 第 ${live.currentTurn}/${live.maxTurns} 轮`,
    `进度 ${live.progress}%`,
    live.creditCost > 0 && `本次动态追问消耗 ${live.creditCost} 算力`,
  ]
  return (
    <div className="vyr-card-body grid grid-cols-1 gap-2" data-training-live-status>
      <p className="vyr-actions justify-between" role="status">
        <b>{live.message}</b>
        <span className="soft num">{dotted(...facts)}</span>
      </p>
      <progress
        className="vyr-progress"
        aria-label="多轮引导训练进度"
        max={100}
        value={live.progress}
      />
      <InlineMessage ok={false} text={live.error} />
    </div>
  )
}
