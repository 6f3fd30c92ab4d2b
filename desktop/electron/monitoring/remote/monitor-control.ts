import type { MonitorRunSnapshot, MonitorScheduleRecord } from '#bridge/monitor-snapshots.ts'
import { oneOf } from '#bridge/shapes.ts'
import { KeyedChain } from '../../core/keyed-chain.ts'
import { engineFail } from '../../engines/engine-failure.ts'
import type { ControlCommandContext } from '../../link/control-command.ts'
import type { MonitorControlKind } from '../monitor-commands.ts'
import type { CallContext, MonitorContext } from '../monitor-context.ts'
import { isSettled } from '../runs/run-record.ts'
import { checkCommand } from './command-checks.ts'
import { continueCommand, settledOutcome } from './command-continuation.ts'
import { failure, launch } from './command-execution.ts'
import {
  isResumable,
  isUnderWay,
  MAX_COMMANDS,
  MAX_PENDING_RESULTS,
  newEntry,
  parseCommandRecord,
  parseOrder,
  setOutcome,
  type CommandEntry,
  type MonitorOrder,
} from './command-record.ts'
import { controlHealth, readSavedLogins } from './control-health.ts'
import {
  CONTROL_RECORD_ID,
  ControlState,
  type CommandCall,
  type ControlServices,
} from './control-state.ts'

type Command = Pick<ControlCommandContext, 'commandId' | 'signal' | 'monitor'>

/** Beside these, the scenes of the open windows may be collected. */
const isSingleJob = oneOf([
  'start-monitoring',
  'resume-monitoring',
  'recover-monitoring-result',
  'refresh-monitoring-evidence',
])

/** The service's commands: recorded before they are acknowledged, carried out once, reported. */
export class MonitorControl {
  private readonly services: ControlServices
  /** By owner, as is the chain on which attaching and admitting take turns. */
  private readonly states = new Map<string, ControlState>()
  private readonly locks = new KeyedChain()

  constructor(services: ControlServices) {
    this.services = services
  }

  /** Binds the owner's commands to the caller's login scope. */
  attach(context: CallContext): Promise<ControlState> {
    return this.locks.run(context.ownerId, async () => {
      context.assertCurrent()
      const state = this.find(context)
      if (!state) return this.load(context)
      state.context = context
      return state
    })
  }

  observe(context: MonitorContext): void {
    const state = this.find(context)
    if (state && context.jobs) state.jobs = context.jobs
  }

  plans(context: CallContext, plans: MonitorScheduleRecord[] | undefined): void {
    const state = this.find(context)
    if (state && plans) state.plans = plans
  }

  paused(ownerId: string): boolean {
    return this.states.get(ownerId)?.record.paused ?? false
  }

  /** A start by the person at this computer lifts the service's pause. */
  async resumeLocal(context: CallContext): Promise<void> {
    const state = await this.attach(context)
    if (!state.record.paused) return
    state.record.paused = false
    await state.persist()
  }

  /** True when the command is on disk, now or from before. Its outcome travels as results. */
  async accept(
    context: MonitorContext,
    kind: MonitorControlKind,
    command: Command,
  ): Promise<boolean> {
    const order = parseOrder(kind, command.monitor)
    const call = await this.callOf(context)
    return this.locks.run(context.ownerId, () => admit(call, order, command))
  }

  /** Records a refusal, so that the service learns its reason. */
  async rejected(
    context: MonitorContext,
    kind: MonitorControlKind,
    { commandId, signal, monitor }: Command,
    error: unknown,
  ): Promise<false> {
    const state = await this.attach(context)
    await this.locks.run(context.ownerId, async () => {
      state.check()
      if (signal.aborted || state.record.commands.some(({ id }) => id === commandId)) return
      assertNoBacklog(state)
      append(state, newEntry(commandId, parseOrder(kind, monitor), failure(error)))
      await state.persist()
    })
    return false
  }

  async recover(context: MonitorContext): Promise<boolean> {
    return continueCommand(await this.callOf(context))
  }

  /** Automatic recovery may finish what a command began. */
  async recovered(context: MonitorContext, run: MonitorRunSnapshot): Promise<void> {
    if (!isSettled(run)) return
    const state = await this.attach(context)
    for (const entry of state.record.commands) {
      const isWaiting = isResumable(entry) || entry.status === 'paused'
      // An evidence refresh is about an earlier run of the job, and has not happened by this.
      const isOfRun = entry.jobId === run.jobId && entry.kind !== 'refresh-monitoring-evidence'
      if (isWaiting && isOfRun) setOutcome(entry, settledOutcome(run))
    }
    await state.persist()
  }

  async health(ownerId: string): Promise<ReturnType<typeof controlHealth> | undefined> {
    if (!this.states.has(ownerId)) return undefined
    const savedLogins = await readSavedLogins(this.services.store, ownerId)
    const state = this.states.get(ownerId)
    try {
      state?.check()
    } catch {
      return undefined
    }
    return state && controlHealth(this.services, state, savedLogins)
  }

  busy(): boolean {
    return this.locks.busy() || [...this.states.values()].some(({ flights }) => flights.size > 0)
  }

  detach(scopeId: string): void {
    for (const [ownerId, state] of this.states) {
      if (state.context.scopeId !== scopeId) continue
      state.end()
      this.states.delete(ownerId)
    }
  }

  private find({ ownerId, scopeId }: CallContext): ControlState | undefined {
    const state = this.states.get(ownerId)
    return state?.context.scopeId === scopeId ? state : undefined
  }

  private async load(context: CallContext): Promise<ControlState> {
    const { ownerId } = context
    const stored = await this.services.store.read(ownerId, 'control', CONTROL_RECORD_ID)
    context.assertCurrent()
    const record = parseCommandRecord(stored)
    for (const entry of record.commands.filter(isUnderWay)) {
      setOutcome(entry, { status: 'interrupted', code: 'CLIENT_RESTARTED' })
    }
    const state = new ControlState(this.services, context, record)
    this.states.get(ownerId)?.end()
    this.states.set(ownerId, state)
    await state.persist()
    return state
  }

  /** The work keeps the call's own context: later calls may have no source, or no right to runs. */
  private async callOf(context: MonitorContext): Promise<CommandCall> {
    const state = await this.attach(context)
    return { ...this.services, state, context }
  }
}

async function admit(call: CommandCall, order: MonitorOrder, command: Command): Promise<boolean> {
  const { state, context } = call
  const { record } = state
  const { commandId, signal } = command
  state.check()
  if (signal.aborted) engineFail('SESSION_CHANGED', '指令已过期')
  const known = record.commands.find(({ id }) => id === commandId)
  if (known) {
    const isSame = JSON.stringify(known.monitor) === JSON.stringify(order.monitor)
    return (isSame && known.kind === order.kind) || conflict()
  }
  assertNoBacklog(state)
  assertHasRoom(state, order.kind)
  const change = await checkCommand(call, order)
  state.check()
  if (signal.aborted) engineFail('SESSION_CHANGED', '指令已过期，未启动执行')
  // An interrupted command may have been taken up meanwhile.
  assertHasRoom(state, order.kind)

  const before = { paused: record.paused, continuation: record.continuation }
  const { commands } = record
  const entry = newEntry(commandId, order, { status: 'accepted' })
  if (order.kind === 'refresh-monitoring-evidence') entry.sourceKeyHash = context.keyHash
  Object.assign(record, change)
  append(state, entry)
  try {
    await state.persist()
  } catch (error) {
    const pendingResults = record.pendingResults.filter(({ id }) => id !== commandId)
    Object.assign(record, before, { commands, pendingResults })
    throw error
  }
  if (signal.aborted) {
    Object.assign(record, before)
    setOutcome(entry, { status: 'interrupted', code: 'COMMAND_EXPIRED' })
    await state.persist()
    return false
  }
  launch(call, entry)
  return true
}

function append({ record }: ControlState, entry: CommandEntry): void {
  record.commands = [...record.commands, entry].slice(-MAX_COMMANDS)
}

function conflict(): never {
  engineFail('MONITOR_CONTROL_CONFLICT', '指令标识已使用')
}

function assertNoBacklog({ record }: ControlState): void {
  if (record.pendingResults.length >= MAX_PENDING_RESULTS) {
    engineFail('MONITOR_RESULT_BACKLOG', '指令结果尚未同步，请先恢复网络；原记录保留')
  }
}

function assertHasRoom({ flights, record }: ControlState, kind: MonitorControlKind): void {
  if (flights.size === 0 || kind === 'pause-monitoring') return
  const isBesideJob = record.commands.filter(isUnderWay).every((entry) => isSingleJob(entry.kind))
  if (kind !== 'collect-monitor-scenes' || !isBesideJob) {
    engineFail('MONITOR_BUSY', '远程监控操作进行中')
  }
}
