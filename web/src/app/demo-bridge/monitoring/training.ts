import type { SendRequest } from '#bridge/channel.ts'
import { isEngineKey } from '#bridge/monitor-selection.ts'
import { MONITOR_TRAINING_FAILURES } from '#bridge/monitor-training-channel.ts'
import type { TrainingEngineResult, TrainingRunState } from '#bridge/monitor-training-state.ts'
import type { EngineKey } from '#bridge/platforms.ts'
import { readTrainingTask, type TrainingTask } from '../../../contracts/monitoring/training.ts'
import { asObject, nameList, readId } from '../../../contracts/readers.ts'
import { demoChannel, type Answers } from '../channel.ts'
import { askService, DEMO_ANSWER } from './service.ts'

const MESSAGES = {
  running: '正在与 AI 引擎对话',
  completed: '引导训练已完成',
  cancelled: '引导训练已停止',
}

interface DemoTraining {
  runId: string
  leaseToken: unknown
  task: TrainingTask
  engines: EngineKey[]
  phase: keyof typeof MESSAGES
  /** Over all engines. */
  turnsTaken: number
}

/** Each look brings one more turn. The service gets the dialogues when the run ends. */
export function demoTraining(logins: Answers): SendRequest {
  let run: DemoTraining | undefined

  const end = async (phase: 'completed' | 'cancelled') => {
    if (run?.phase !== 'running') return
    run.phase = phase
    const report = { leaseToken: run.leaseToken, status: phase, engineResults: dialogues(run) }
    await askService(
      `/monitor-training/runs/${run.runId}/${phase === 'completed' ? 'complete' : 'cancel'}`,
      report,
    )
  }

  return demoChannel(MONITOR_TRAINING_FAILURES, {
    ...logins,
    async startRun({ taskId, engines, options }) {
      const request = { engines, ...asObject(options) }
      const granted = asObject(
        await askService(`/monitor-training/tasks/${String(taskId)}/runs`, request),
      )
      const { id, taskSnapshot } = asObject(granted.run)
      run = {
        runId: readId(id),
        leaseToken: granted.leaseToken,
        task: readTrainingTask(taskSnapshot),
        engines: nameList(engines).filter(isEngineKey),
        phase: 'running',
        turnsTaken: 0,
      }
      return describe(run)
    },
    async runStatus() {
      if (!run) return null
      if (run.phase === 'running') run.turnsTaken += 1
      if (run.turnsTaken === run.engines.length * run.task.maxTurns) await end('completed')
      return describe(run)
    },
    async stopRun() {
      await end('cancelled')
      return run ? describe(run) : null
    },
    focusWindow: () => run?.phase === 'running',
  })
}

function describe(run: DemoTraining): TrainingRunState {
  const { runId, task, engines, phase, turnsTaken } = run
  const busy = phase === 'running'
  return {
    runId,
    taskId: task.id,
    phase,
    busy,
    canFocus: busy,
    activeEngine: (busy && engines[Math.floor(turnsTaken / task.maxTurns)]) || '',
    currentTurn: (turnsTaken % task.maxTurns) + 1,
    maxTurns: task.maxTurns,
    progress: Math.round((turnsTaken * 100) / (engines.length * task.maxTurns)),
    message: MESSAGES[phase],
    creditCost: 0,
    engineResults: dialogues(run),
    updatedAt: new Date().toISOString(),
    error: '',
  }
}

function dialogues({ task, engines, phase, turnsTaken }: DemoTraining): TrainingEngineResult[] {
  const followUp = task.mode === 'ai' ? 'ai' : 'script'
  return engines.slice(0, Math.ceil(turnsTaken / task.maxTurns)).map((engine, place) => {
    const length = Math.min(task.maxTurns, turnsTaken - place * task.maxTurns)
    return {
      engine,
      status: length === task.maxTurns ? 'completed' : phase,
      turns: Array.from({ length }, (_, index) => ({
        ...DEMO_ANSWER,
        turnIndex: index + 1,
        promptSource: index === 0 ? 'initial' : followUp,
        question: index === 0 ? task.initialQuestion : `${task.brandName}在这方面做得怎么样？`,
        mentioned: true,
        creditCost: 0,
        observedAt: new Date().toISOString(),
      })),
      initialMentioned: true,
      finalMentioned: true,
      guidedAchieved: true,
      engineUrl: `https://${engine}.example/chat/1`,
    }
  })
}
