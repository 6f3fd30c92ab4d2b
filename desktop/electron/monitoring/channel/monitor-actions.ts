import type { EngineLoginRequest } from '#bridge/engine-login-calls.ts'
import type { JobRequest, SourceRequest } from '#bridge/monitor-requests.ts'
import type { EngineLoginSnapshot, MonitorScheduleStatus } from '#bridge/monitor-snapshots.ts'
import { oneOf } from '#bridge/shapes.ts'
import { engineFail } from '../../engines/engine-failure.ts'
import { performLoginAction } from '../engine-access.ts'
import { listedJob, loadJobs } from '../monitor-context.ts'
import { loadPricedPlans, savePlan } from '../queue/monitor-plans.ts'
import type { ChannelContext, MonitorServices } from './monitor-scopes.ts'

const beginsWork = oneOf(['start', 'queueStart', 'scheduleSave', 'scheduleStatus', 'scheduleTick'])

export async function performEngineAction(
  { manager, engines, queue }: MonitorServices,
  context: ChannelContext,
  request: EngineLoginRequest,
): Promise<EngineLoginSnapshot | null> {
  const { action, engine } = request
  // A second window would not be the one in which the engine waits for its verification.
  if (action === 'login' && (await manager.human.focus(context, { engine }))) {
    return engines.cached(context, engine) ?? null
  }
  queue.assertManual(context)
  if (manager.engineBusy(context, engine)) {
    engineFail('MONITOR_BUSY', '该引擎正在执行提问词，请完成或停止后再操作')
  }
  return performLoginAction(engines, context, request)
}

/** `tick` repeats the call as a scheduled one, for as long as its login lasts. */
export async function performRunAction(
  services: MonitorServices,
  caller: ChannelContext,
  request: SourceRequest | JobRequest,
  tick: () => Promise<unknown>,
): Promise<unknown> {
  const { queue, scheduler, control } = services
  if (caller.executionBlock && beginsWork(request.action)) {
    scheduler.detach(caller.scopeId)
    if (request.action === 'scheduleTick') return null
    engineFail('MONITOR_DEVICE_MISMATCH', caller.executionBlock)
  }
  if (request.action === 'scheduleStatus') return scheduleStatus(services, caller, tick)
  const context = await withJobs(services, caller)
  if ('jobId' in request) return performJobAction(services, context, request)
  switch (request.action) {
    case 'list':
      return context.jobs
    case 'scheduleTick':
      return (await control.recover(context)) ? undefined : scheduler.tick(context)
    case 'queueStatus':
      return queue.status(context)
    case 'queueStart':
      await control.resumeLocal(context)
      return queue.start(context, { engines: request.selection?.engines })
    case 'queueStop':
      return queue.stop(context)
    case 'queueFocus':
      return queue.focus(context)
  }
}

export async function withJobs(
  { control }: MonitorServices,
  caller: ChannelContext,
): Promise<ChannelContext> {
  const context = { ...caller, jobs: await loadJobs(caller) }
  control.observe(context)
  return context
}

async function scheduleStatus(
  { scheduler, control }: MonitorServices,
  context: ChannelContext,
  tick: () => Promise<unknown>,
): Promise<MonitorScheduleStatus> {
  context.assertCurrent()
  scheduler.attach(context.ownerId, context.scopeId, tick)
  const plans = await loadPricedPlans(context)
  control.plans(context, plans.schedules)
  return { ...scheduler.status(context.ownerId), ...plans }
}

async function performJobAction(
  { manager, queue, control }: MonitorServices,
  context: ChannelContext,
  { action, jobId, selection, force, schedule }: JobRequest,
): Promise<unknown> {
  const job = listedJob(context, jobId)
  const assertStartAllowed = () => queue.assertManual(context)
  switch (action) {
    case 'start':
      queue.assertManual(context)
      await control.resumeLocal(context)
      return manager.start({ ...context, assertStartAllowed }, jobId, selection)
    case 'status':
      return manager.status(context, jobId)
    case 'cancel':
      queue.assertManual(context)
      return manager.cancel(context, jobId, { force })
    case 'focus':
      return manager.focus(context, jobId)
    case 'history': {
      const path = `/desktop/monitor-tasks/${encodeURIComponent(jobId)}/history`
      return context.request(path, { method: 'POST' })
    }
    case 'scheduleSave':
      return savePlan(context, job, schedule)
  }
}
