import type { TrainingEngineResult, TrainingRunState } from '#bridge/monitor-training-state.ts'
import type { EngineKey } from '#bridge/platforms.ts'
import { oneOf } from '#bridge/shapes.ts'
import { ENGINE_TARGETS } from '../../engines/catalogue/engine-catalogue.ts'
import { codeOf, messageOf, tell } from '../failures.ts'
import { TrainingDialogue, type TrainingServices } from './training-dialogue.ts'
import { STOPPED_MESSAGE, type TrainingRun } from './training-run.ts'

const END_MESSAGES = {
  completed: '多轮引导训练已完成',
  partial: '部分引擎完成多轮引导训练',
  failed: '本轮引导训练未成功完成',
}
const VERIFICATION_MESSAGE =
  '引擎需要人工验证，请在客户端点该引擎的「打开窗口」，提一个问题并完成验证，再重新开始训练'

/** After these no other engine would fare better. */
const endsRun = oneOf(['SESSION_CHANGED', 'MONITOR_TRAINING_RUN_ENDED'])

/** Trains one engine after the other and tells the service how it ended. Never fails. */
export async function executeTraining(services: TrainingServices, run: TrainingRun): Promise<void> {
  let end: Partial<TrainingRunState>
  try {
    for (const engine of run.grant.engines) await trainEngine(services, run, engine)
    end = await complete(run)
  } catch (error) {
    end = run.isStoppedBy(error) ? await cancel(run) : await interrupt(run, error)
  }
  run.update({ ...end, busy: false, activeEngine: '' })
}

async function trainEngine(
  services: TrainingServices,
  run: TrainingRun,
  engine: EngineKey,
): Promise<void> {
  run.check()
  const { name, url } = ENGINE_TARGETS[engine]
  const result: TrainingEngineResult = {
    engine,
    status: 'running',
    turns: [],
    initialMentioned: false,
    finalMentioned: false,
    guidedAchieved: false,
    engineUrl: url,
  }
  run.state.engineResults.push(result)
  run.update({ activeEngine: engine, currentTurn: 1, message: `正在准备 ${name} 会话窗口` })
  try {
    await new TrainingDialogue(services, run, result).hold()
    result.status = 'completed'
  } catch (error) {
    if (run.isStoppedBy(error)) result.status = result.stopReason = 'cancelled'
    if (run.isStoppedBy(error) || endsRun(codeOf(error))) throw error
    result.status = 'failed'
    result.stopReason ??= 'failed'
    // The window that asked for it closes below, so the failure's own hint would lead nowhere.
    result.error =
      codeOf(error) === 'ENGINE_VERIFICATION_REQUIRED'
        ? VERIFICATION_MESSAGE
        : messageOf(error, '引擎引导执行失败')
    if (codeOf(error) === 'ENGINE_LOGIN_REQUIRED') {
      services.engines.noteSignedOut(run.context, engine)
    }
    tell(services.onDiagnostic, {
      code: codeOf(error, 'TRAINING_ENGINE_FAILED'),
      stage: 'monitor-training',
      details: { engine, runId: run.grant.runId },
    })
  } finally {
    await run.closeWindow()
  }
  await run.syncProgress()
}

async function complete(run: TrainingRun): Promise<Partial<TrainingRunState>> {
  const { engineResults } = run.state
  const isWhole = engineResults.every(({ status }) => status === 'completed')
  const status = isWhole ? 'completed' : shortfall(run)
  const report = () => run.post('complete', { status, engineResults })
  await report().catch(async (error: unknown) => {
    if (endsRun(codeOf(error))) throw error
    await report().catch((again: unknown) => {
      // The first report may have ended it, and only its answer was lost.
      if (codeOf(again) !== 'MONITOR_TRAINING_RUN_ENDED') throw again
    })
  })
  const message = END_MESSAGES[status]
  const firstError = engineResults.find(({ error }) => error)?.error
  const error = status === 'failed' ? (firstError ?? message) : ''
  return { phase: status, progress: 100, message, error }
}

async function cancel(run: TrainingRun): Promise<Partial<TrainingRunState>> {
  await run.post('cancel', { engineResults: run.state.engineResults }).catch(() => {})
  return { phase: 'cancelled', message: STOPPED_MESSAGE }
}

async function interrupt(run: TrainingRun, error: unknown): Promise<Partial<TrainingRunState>> {
  const status = shortfall(run)
  await run.post('complete', { status, engineResults: run.state.engineResults }).catch(() => {})
  const message = messageOf(error, '引导训练中断')
  return { phase: status, message, error: message }
}

function shortfall({ state }: TrainingRun): 'partial' | 'failed' {
  return state.engineResults.some(({ status }) => status === 'completed') ? 'partial' : 'failed'
}
