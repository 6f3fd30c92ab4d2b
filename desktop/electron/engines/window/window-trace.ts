import { UserFacingError } from '#bridge/user-facing-error.ts'
import { isEngineFailure, type EngineFailure } from '../engine-failure.ts'
import type { AnswerProcess } from '../page-contract.ts'
import { safeMonitorDiagnostic } from '../scenes/safe-diagnostic.ts'
import { captureMonitorFailure } from '../scenes/scene-capture.ts'
import { publicMonitorScripts } from '../scripts/monitor-scripts.ts'
import type { EngineBrowser } from './engine-browser.ts'
import type { WindowSetup } from './engine-window-types.ts'
import { networkCodeOf } from './page-load.ts'
import { sessionRestoreReason } from './session-cookies.ts'

type MonitorStage =
  | 'opening'
  | 'restore-cookies'
  | 'restore-storage'
  | 'navigation'
  | 'inspect'
  | 'submit'
  | 'answer'

const UNRECOGNISED = '无法识别当前引擎页面，请检查引擎窗口后重新执行'

/** For failures that have no code of their own. */
const MESSAGES = {
  ENGINE_SESSION_RESTORE_FAILED: '已保存会话恢复失败，原登录数据已保留；请重新打开引擎窗口',
  ENGINE_LOAD_FAILED: '无法打开 AI 引擎，请检查网络后重试；已保存的登录会话保留',
  ENGINE_CHECK_FAILED: UNRECOGNISED,
  ENGINE_EXECUTION_FAILED: UNRECOGNISED,
} as const

/** What a window has been doing and seeing. It decides nothing; it only explains a failure. */
export class WindowTrace {
  stage: MonitorStage = 'opening'
  loadAttempt = 0
  /** Of the answer that is being waited for, never of an earlier turn. */
  process: AnswerProcess | undefined
  private readonly setup: WindowSetup
  private readonly browser: EngineBrowser
  private readonly facts: Record<string, unknown> = {}
  private readonly startedAt = Date.now()

  constructor(setup: WindowSetup, browser: EngineBrowser) {
    this.setup = setup
    this.browser = browser
  }

  note(facts: object): void {
    Object.assign(this.facts, facts)
  }

  /** The coded form of an error, with one capture however many layers pass it on. */
  async failure(
    thrown: unknown,
    fallback: keyof typeof MESSAGES = 'ENGINE_EXECUTION_FAILED',
  ): Promise<EngineFailure> {
    const { signal, scripts } = this.setup
    const code = this.isRestoring ? 'ENGINE_SESSION_RESTORE_FAILED' : fallback
    const failure: EngineFailure = isEngineFailure(thrown)
      ? thrown
      : new UserFacingError(code, MESSAGES[code])
    if (signal?.aborted || failure.code === 'MONITOR_CANCELLED' || failure.diagnostic)
      return failure
    failure.diagnostic = await this.capture(thrown).catch(() => undefined)
    if (this.process)
      failure.observationProcess = { ...this.process, pageScripts: publicMonitorScripts(scripts) }
    return failure
  }

  private get isRestoring(): boolean {
    return this.stage === 'restore-cookies' || this.stage === 'restore-storage'
  }

  private async capture(error: unknown): Promise<EngineFailure['diagnostic']> {
    const {
      engine,
      scripts,
      seed,
      recovery,
      initialAddress,
      diagnosticContext: binding,
    } = this.setup
    const page = () => (this.browser.isClosed ? undefined : this.browser.contents)
    const detail = {
      ...this.facts,
      engine,
      monitorStage: this.stage,
      loadAttempt: this.loadAttempt,
      recoveryUrl: recovery?.url,
      requestedOrigin: initialAddress,
      restoredOrigin: seed?.origin,
      usedSavedSession: seed !== undefined,
      elapsedMs: Date.now() - this.startedAt,
      networkCode: networkCodeOf(error),
      windowClosed: this.browser.isClosed,
      pageLoading: page()?.isLoading(),
      mainFrameLoading: page()?.isLoadingMainFrame(),
      restoreReason: this.isRestoring ? sessionRestoreReason(error) : undefined,
    }
    if (binding) return captureMonitorFailure({ engine, scripts, page, detail, binding })
    return safeMonitorDiagnostic({ ...detail, monitorScripts: scripts }) ?? undefined
  }
}
