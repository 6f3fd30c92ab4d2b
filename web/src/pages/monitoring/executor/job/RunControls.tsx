import type { BridgeReply } from '#bridge/channel.ts'
import type { MonitorFacet } from '#bridge/monitor-channel.ts'
import type { MonitorRunSnapshot } from '#bridge/monitor-snapshots.ts'
import { engineShortLabel } from '../../../../domain/monitor-engines.ts'
import { dotted } from '../../../../domain/text/phrases.ts'
import { Button } from '../../../../ui/controls/Button.tsx'
import { useConfirm, type ConfirmRequest } from '../../../../ui/dialogs/ConfirmDialog.tsx'
import type { EngineSelection } from '../engine-selection.ts'
import { askHost } from '../../shared/ask-host.ts'
import { NO_KEY } from '../use-executor-poll.ts'
import type { JobSectionProps } from './job-section.ts'

const ASK_AGAIN = {
  message:
    '原执行已过期。这会向所选引擎重新发送问题，并关闭本任务原验证窗口；旧回答与记录会保留。确定重新提问？',
}
const GIVE_UP = {
  message: '强制停止将放弃待回传的回答结果（不再结算），任务在本机停止。确定继续？',
  danger: true,
}

type RunCall = () => Promise<BridgeReply<MonitorRunSnapshot | null>>

export function RunButtons({
  executor,
  job,
  selection,
  facet,
}: JobSectionProps & { facet: MonitorFacet }) {
  const { token, run, acting } = executor
  const { locked, expired, selected, retry, repeat } = selection
  const { confirm, dialog } = useConfirm()

  const act = (name: string, call: RunCall, question?: ConfirmRequest) =>
    executor.act(name, async (step) => {
      if (question && !(await step(() => confirm(question)))) return
      executor.showRun(await step(() => askHost(call())))
      if (name === 'start') executor.chooseEngines(job.id, undefined)
      executor.reload()
    })

  // Whatever the button reads, it starts: the host first finishes what a run has left undone.
  const options = locked
    ? undefined
    : { engines: selected, retry, ...((repeat || expired) && { repeat: true }) }
  const start = () =>
    act('start', () => facet.start(token, NO_KEY, job.id, options), expired ? ASK_AGAIN : undefined)
  const stop = () => act('cancel', () => facet.cancel(token, NO_KEY, job.id))
  const force = () =>
    act('cancel', () => facet.cancel(token, NO_KEY, job.id, { force: true }), GIVE_UP)
  const focus = () => act('focus', () => facet.focus(token, NO_KEY, job.id))

  const holdsAnswers = run?.phase === 'pending-return'
  const isBlocked = acting || executor.queueBusy
  return (
    <div className="vyr-actions">
      {run?.canFocus && (
        <Button disabled={acting} onClick={focus}>
          {run.waitingEngines?.length ? '打开验证窗口' : '打开引擎窗口'}
        </Button>
      )}
      {locked && (
        <Button soft kind="danger" disabled={isBlocked} onClick={holdsAnswers ? force : stop}>
          {holdsAnswers ? '强制停止' : '停止执行'}
        </Button>
      )}
      {job.status !== 'cancelled' && (
        <Button
          kind="primary"
          data-monitor-run-selected
          busy={executor.action === 'start'}
          disabled={isBlocked || run?.busy || (!locked && selected.length === 0)}
          onClick={start}
        >
          {runLabel(run, selection)}
        </Button>
      )}
      {dialog}
    </div>
  )
}

function runLabel(run: MonitorRunSnapshot | null, selection: EngineSelection): string {
  if (run?.phase === 'pending-return') return '重试回传'
  if (run?.phase === 'cancel-intent') return '重试停止'
  if (selection.locked) return '继续当前执行'
  if (selection.expired) return '重新提问所选引擎'
  if (selection.repeat) return '再次执行所选引擎'
  return selection.retry ? '重试所选引擎' : '执行当前提问词 · 所选引擎'
}

export function RunProgress({ run }: { run: MonitorRunSnapshot }) {
  const engine = engineShortLabel(run.engine)
  const status = [
    run.message,
    run.waitingEngines?.map(engineShortLabel).join('、'),
    !run.message.includes(engine) && engine,
    `${run.progress}%`,
    run.cost !== null && `消耗 ${run.cost} 算力`,
  ]
  return (
    <>
      <p className="dense soft num" role="status">
        {dotted(...status)}
      </p>
      <progress
        className="vyr-progress"
        aria-label="提问词执行进度"
        max={100}
        value={run.progress}
      />
    </>
  )
}
