/*
 * Holds one claimed job from the lease to the return of its answers. `claim` gets the lease,
 * `advance` adds answers until every selected engine has one, and `returnResults` sends them
 * together. The phase tells the channel what may follow: `running` takes more answers,
 * `pending-return` another attempt to send.
 */
import type { MonitorSelection } from '#bridge/monitor-selection.ts'
import type {
  EngineAnswer,
  MonitorRunPhase,
  MonitorRunSnapshot,
} from '#bridge/monitor-snapshots.ts'
import type { EngineKey } from '#bridge/platforms.ts'
import { UserFacingError } from '#bridge/user-facing-error.ts'
import { asObject, numberOr } from '../../../contracts/readers.ts'
import { newRequestId } from '../../../domain/request-id.ts'
import { askService, DEMO_ANSWER } from './service.ts'

const MESSAGES = {
  running: '正在等待 AI 引擎回答',
  'pending-return': '回答已保存在本机，等待回传',
  expired: '原执行已过期',
  done: '结果已回传',
  cancelled: '已停止执行',
} satisfies Partial<Record<MonitorRunPhase, string>>

/**
 * One job, claimed from the service. Each look brings the answer of one more engine, and the last
 * returns them. A service that fails then leaves it waiting to return; one that has ended it, expired.
 */
export class DemoRun {
  phase: keyof typeof MESSAGES = 'running'
  /**
   * In the order of `engines`, so its length is also the index of the engine that answers next.
   */
  readonly results: EngineAnswer[] = []
  private readonly jobId: string
  private readonly engines: EngineKey[]
  /**
   * What the service returned for the claim; its `id` and `leaseToken` go into each later message
   * about the run.
   */
  private readonly lease: Record<string, unknown>
  /**
   * Null until the service has accepted the answers and named a cost.
   */
  private cost: number | null = null
  private updatedAt = new Date().toISOString()

  /**
   * The only way to get a run, as the constructor is private. If the service refuses the claim,
   * the error passes on and no run exists.
   */
  static async claim(jobId: string, selection: MonitorSelection): Promise<DemoRun> {
    const request = { requestId: newRequestId(), ...selection }
    const lease = await askService(`/monitor-tasks/${jobId}/selected-runs`, request)
    return new DemoRun(jobId, selection.engines, asObject(lease))
  }

  private constructor(jobId: string, engines: EngineKey[], lease: Record<string, unknown>) {
    this.jobId = jobId
    this.engines = engines
    this.lease = lease
  }

  async advance(): Promise<void> {
    // Undefined once all engines have answered, so a further look changes nothing.
    const engine = this.engines[this.results.length]
    if (this.phase !== 'running' || !engine) return
    this.results.push(answerOf(engine))
    // The phase stays the same; this renews `updatedAt`.
    this.moveTo('running')
    if (this.results.length === this.engines.length) await this.returnResults()
  }

  /**
   * The phase changes before the request goes out, so after a failure the answers simply remain in
   * `pending-return`. The error isn't passed on; only `MONITOR_RUN_ENDED` changes the phase, to
   * `expired`, as another attempt would have no run to return to.
   */
  async returnResults(): Promise<void> {
    this.moveTo('pending-return')
    const results = this.results.map((result) => ({ ...result, source: 'desktop-engine' }))
    try {
      this.cost = numberOr(asObject(await this.tell('result', { results })).cost, null)
      this.moveTo('done')
    } catch (error) {
      if (error instanceof UserFacingError && error.code === 'MONITOR_RUN_ENDED')
        this.moveTo('expired')
    }
  }

  async cancel(): Promise<void> {
    // The service is told first: if that fails, the error passes on and the phase stays.
    await this.tell('cancel')
    this.moveTo('cancelled')
  }

  /**
   * `results` is copied, so answers added later don't appear in a snapshot already handed out. One
   * answer out of three gives a progress of 33.
   */
  snapshot(): MonitorRunSnapshot {
    const { jobId, phase, cost, updatedAt, engines, results } = this
    const busy = phase === 'running'
    return {
      jobId,
      phase,
      progress: Math.round((results.length / engines.length) * 100),
      engine: (busy && engines[results.length]) || '',
      message: MESSAGES[phase],
      cost,
      results: [...results],
      updatedAt,
      selectionVersion: 1,
      selectedEngines: engines,
      pendingEngines: engines.slice(results.length),
      busy,
      canFocus: busy,
    }
  }

  private moveTo(phase: DemoRun['phase']): void {
    this.phase = phase
    this.updatedAt = new Date().toISOString()
  }

  private tell(subject: string, fields: object = {}): Promise<unknown> {
    const { id, leaseToken } = this.lease
    return askService(`/monitor-runs/${String(id)}/${subject}`, { leaseToken, ...fields })
  }
}

/**
 * The shared demo answer is spread first, so the fields set here take precedence.
 */
function answerOf(engine: EngineKey): EngineAnswer {
  return {
    ...DEMO_ANSWER,
    engine,
    engineUrl: `https://${engine}.example/chat/1`,
    observedAt: new Date().toISOString(),
    error: '',
    competitors: [],
    process: {
      thinking: { state: 'partial', text: '需要先说明水质与用水量，再比较滤芯费用。' },
      search: { state: 'captured', steps: ['家用净水器 选购', '滤芯 更换成本'] },
      references: [],
    },
  }
}
