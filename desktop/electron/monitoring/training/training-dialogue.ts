import { randomUUID } from 'node:crypto'
import type { TrainingEngineResult, TrainingTurn } from '#bridge/monitor-training-state.ts'
import { isRecord } from '#bridge/shapes.ts'
import { textOrEmpty } from '../../core/foreign-data.ts'
import { sleep } from '../../core/timers.ts'
import { ENGINE_TARGETS } from '../../engines/catalogue/engine-catalogue.ts'
import type { EngineState } from '../../engines/catalogue/engine-state.ts'
import { engineFail } from '../../engines/engine-failure.ts'
import type { MonitorScripts } from '../../engines/scripts/monitor-scripts.ts'
import type { MonitorEngineWindow } from '../../engines/window/engine-window-types.ts'
import type { EngineAccess } from '../engine-access.ts'
import type { TrainingRun } from './training-run.ts'
import {
  detectTrainingBrandMention,
  renderScriptTrainingPrompt,
  type TrainingTask,
} from './training-task.ts'

export interface TrainingServices extends EngineAccess {
  turnPauseMs: number
}

/** A question that is yet to be asked, with what the service took for writing it. */
type Prompt = Pick<TrainingTurn, 'promptSource' | 'question' | 'reasoning' | 'creditCost'>

/** The conversation of a training run with one engine. It fills in that engine's result. */
export class TrainingDialogue {
  private readonly services: TrainingServices
  private readonly run: TrainingRun
  private readonly task: TrainingTask
  private readonly result: TrainingEngineResult
  private loginVersion = 0

  constructor(services: TrainingServices, run: TrainingRun, result: TrainingEngineResult) {
    this.services = services
    this.run = run
    this.task = run.grant.task
    this.result = result
  }

  async hold(): Promise<void> {
    const { run, task, result } = this
    const { engines, packStore } = this.services
    await run.step(engines.waitForCheck(run.context, result.engine))
    this.loginVersion = engines.version(run.context, result.engine)
    const seed = await this.loadLogin()
    const scripts = await run.step(packStore.resolveForTask(result.engine))
    const window = await this.openWindow(seed, scripts)
    if (task.isGuided) result.verifyMode = task.verifyMode
    const verification = await this.takeTurns(window)
    if (!task.isGuided) result.stopReason = 'script_completed'
    if (verification) await this.verify(verification, window, scripts)
  }

  /** Answers the question with which the service wants the outcome verified, if it does. */
  private async takeTurns(window: MonitorEngineWindow): Promise<Prompt | undefined> {
    const { run, task } = this
    let prompt: Prompt | undefined = {
      promptSource: 'initial',
      question: task.initialQuestion,
      creditCost: 0,
    }
    for (let index = 1; prompt && index <= task.maxTurns; index += 1) {
      if (index > 1) await this.pause()
      const turn = await this.ask(window, prompt, `正在发送第 ${index}/${task.maxTurns} 轮对话`)
      const asked = run.state.engineResults.flatMap(({ turns }) => turns).length
      const planned = Math.max(1, run.grant.engines.length * task.maxTurns)
      run.update({ progress: Math.min(95, Math.floor((95 * asked) / planned)) })
      await run.step(run.syncProgress())
      if (task.isGuided) {
        prompt = await this.decide(turn)
        await run.step(run.syncProgress())
        if (prompt?.promptSource !== 'ai') return prompt
      } else {
        const question = renderScriptTrainingPrompt(task.scriptPrompts[index - 1], task).trim()
        prompt = question ? { promptSource: 'script', question, creditCost: 0 } : undefined
      }
    }
    return undefined
  }

  /** Has the service judge a turn, and answers what it wants asked next. */
  private async decide(turn: TrainingTurn): Promise<Prompt | undefined> {
    const { result } = this
    const hasRoom = turn.turnIndex < this.task.maxTurns
    this.say(`正在对照条件验收第 ${turn.turnIndex} 轮回答`)
    const verdict = await this.judge(turn, hasRoom ? 'next' : 'evaluate_only', result.turns)
    const { reply, creditCost, isSatisfied } = verdict
    if (turn.evaluation) result.goalSatisfied = isSatisfied
    const action = reply.nextAction ?? 'continue'
    const reasoning = textOrEmpty(reply.reasoning) || undefined
    const next = { question: textOrEmpty(reply.question), reasoning, creditCost }
    if (action === 'continue' && hasRoom) return { ...next, promptSource: 'ai' }
    if (action === 'verify_followup' || action === 'verify_fresh') {
      return { ...next, promptSource: action }
    }
    turn.creditCost += creditCost
    result.stopReason = isSatisfied ? 'conditions_satisfied' : 'max_turns_reached'
    return undefined
  }

  private async verify(
    prompt: Prompt,
    firstWindow: MonitorEngineWindow,
    scripts: MonitorScripts,
  ): Promise<void> {
    const { run, result } = this
    const isFresh = prompt.promptSource === 'verify_fresh'
    this.say(isFresh ? '条件已承认，正在新开空白会话复测' : '条件已承认，正在同会话换问法复验')
    if (isFresh) await run.closeWindow()
    await this.pause()
    const window = isFresh ? await this.openWindow(await this.loadLogin(), scripts) : firstWindow
    const sending = isFresh ? '正在发送新会话复测问题' : '正在发送换问法复验问题'
    const turn = await this.ask(window, prompt, sending)
    await run.step(run.syncProgress())

    this.say('正在裁判复验结果')
    const history = isFresh ? [turn] : result.turns
    const { creditCost, isSatisfied } = await this.judge(turn, 'evaluate_verify', history)
    turn.creditCost += creditCost
    const failure = isFresh ? 'fresh_check_failed' : 'verify_failed'
    result.goalSatisfied = true
    result.verified = isSatisfied
    result.stopReason = isSatisfied ? 'verified_admitted' : failure
  }

  private async ask(
    window: MonitorEngineWindow,
    { promptSource, question, reasoning, creditCost }: Prompt,
    message: string,
  ): Promise<TrainingTurn> {
    const { run, result, loginVersion } = this
    const { brandName, brandDomain } = this.task
    const turnIndex = result.turns.length + 1
    run.update({ currentTurn: turnIndex })
    this.say(message)
    const { signal } = run.controller
    const { observation, state } = await run.step(window.ask(question, { signal, brandName }))
    const { engines } = this.services
    await run.step(
      engines.saveExecution(run.context, result.engine, state, loginVersion, window.pageScripts),
    )
    const { answer, citations, observedAt, engineUrl } = observation
    const mentioned = detectTrainingBrandMention(answer, citations, brandName, brandDomain)
    const asked = { turnIndex, promptSource, question, ...(reasoning && { reasoning }) }
    const turn = { ...asked, answer, citations, mentioned, creditCost, observedAt }
    result.turns.push(turn)
    result.engineUrl = engineUrl || result.engineUrl
    if (turnIndex === 1) result.initialMentioned = mentioned
    result.finalMentioned = mentioned
    result.guidedAchieved ||= mentioned
    return turn
  }

  private async judge(
    turn: TrainingTurn,
    action: 'next' | 'evaluate_only' | 'evaluate_verify',
    history: TrainingTurn[],
  ) {
    const { run, result } = this
    const reply = await run.step(
      run.post('next-question', {
        engine: result.engine,
        turnIndex: turn.turnIndex + 1,
        action,
        verifyMode: this.task.verifyMode,
        requestId: randomUUID(),
        history: history.map(({ turnIndex, question, answer }) => ({
          turnIndex,
          question,
          answer,
        })),
      }),
    )
    if (!isRecord(reply)) throw new Error('the service judged a turn without a readable answer')
    const creditCost = Number(reply.cost) || 0
    run.update({ creditCost: run.state.creditCost + creditCost })
    if (isRecord(reply.evaluation)) turn.evaluation = result.finalEvaluation = reply.evaluation
    return { reply, creditCost, isSatisfied: Boolean(turn.evaluation?.satisfied) }
  }

  private async loadLogin(): Promise<EngineState> {
    const { run, result } = this
    const { store } = this.services.engines
    const login = await run.step(store.read(run.context.ownerId, 'engine', result.engine))
    const { name } = ENGINE_TARGETS[result.engine]
    return login?.state ?? engineFail('ENGINE_LOGIN_REQUIRED', `本机尚未登录 ${name}`)
  }

  private async openWindow(
    seed: EngineState,
    scripts: MonitorScripts,
  ): Promise<MonitorEngineWindow> {
    const { run } = this
    const { runId } = run.grant
    const window = await this.services.createWindow({
      engine: this.result.engine,
      ownerId: run.context.ownerId,
      seed,
      scripts,
      show: true,
      signal: run.controller.signal,
      diagnosticContext: { jobId: runId, runId },
    })
    run.window = window
    run.update({ canFocus: true })
    run.check()
    return window
  }

  private async pause(): Promise<void> {
    const { run } = this
    await run.step(sleep(this.services.turnPauseMs, run.controller.signal).catch(() => {}))
  }

  private say(message: string): void {
    this.run.update({ message: `${ENGINE_TARGETS[this.result.engine].name} · ${message}` })
  }
}
