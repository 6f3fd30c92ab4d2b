import type { BrowserWindow, WebContents } from 'electron'
import type { PlatformKey } from '#bridge/platforms.ts'
import { isRecord } from '#bridge/shapes.ts'
import { callIsolated } from '../../core/isolated-world.ts'
import { sleep } from '../../core/timers.ts'
import { clickPage } from '../outside-windows/page-input.ts'

/** What the service's assistance thinks of a page. Nothing in it is ever run or typed. */
export interface AssistanceDecision {
  verdict: string
  nodeId?: number
  hardWallKind?: string
  probeState?: string
  userMessage?: string
}

/** An answer of the assistance, with the ways to report what became of it. */
export interface Consultation {
  decision: AssistanceDecision
  reportImmediateVerifiedSuccess(evidence: Record<string, unknown>): void
  reportUnconfirmedFailure(reason: string): void
}

/** Consultations of one task. The session limits their number and drops unsafe decisions. */
export interface AssistanceSession {
  canAttempt(stage: string): boolean
  consult(options: {
    stage: string
    pageHandle: WebContents
    evaluateSkeleton: (options: unknown) => Promise<unknown>
    submitEligible: boolean
    includeScreenshot: boolean
    requireScreenshot?: boolean
  }): Promise<Consultation | undefined>
}

/** Where a window's consultations go. */
export interface AssistanceOptions {
  channel: 'probe'
  targetKey: PlatformKey
  taskId: string
  requestAiAssist: (payload: unknown) => Promise<unknown>
  onDiagnostic?: (event: unknown) => void
}

export interface LoginAssistanceTools {
  createSession(options: AssistanceOptions): AssistanceSession
  /** The text of the page function that lists what the page shows. */
  domSkeleton: string
  /** The text of the page function that finds where a listed control can be clicked. */
  hitPoint: string
}

/** Whoever gets one must still check the login by its own rule. */
export type AssistLoginCheckResult = { consultRes: Consultation; userMessage?: string } & (
  | { kind: 'acted'; verdict: 'dismissed-modal'; clicked: true }
  | { kind: 'reverify-ready'; verdict: 'logged-in' }
  /** Something that only the user can pass. */
  | { kind: 'advisory-wall'; verdict: string }
  | { kind: 'uncertain'; verdict: 'uncertain' }
)

const EVALUATION_LIMIT_MS = 8000
const LOADING_LIMIT_MS = 2000
const LOADING_STEP_MS = 200
/** What a page needs to react to a click. */
const REACTION_MS = 800

/** Lets the service's assistance look at a login page that the fixed rules can't judge. */
export class LoginAssistance {
  private readonly window: BrowserWindow
  private readonly tools: LoginAssistanceTools
  private readonly session: AssistanceSession
  private readonly ended: AbortSignal

  /** The signal aborts once the window closes. */
  constructor(
    window: BrowserWindow,
    tools: LoginAssistanceTools,
    options: AssistanceOptions,
    ended: AbortSignal,
  ) {
    this.window = window
    this.tools = tools
    this.session = tools.createSession(options)
    this.ended = ended
  }

  /** Undefined when nothing can be said. */
  async check(): Promise<AssistLoginCheckResult | undefined> {
    const { window, tools, session, ended } = this
    try {
      await this.pageLoaded()
      return await checkLoginWithAssistance(session, {
        pageHandle: window.webContents,
        evaluateSkeleton: (options) => this.evaluate(tools.domSkeleton, options),
        click: async (nodeId) => {
          const hitPoint = await this.evaluate(tools.hitPoint, nodeId)
          return !ended.aborted && clickHitPoint(window, hitPoint)
        },
        check: () => ended.throwIfAborted(),
        pause: (durationMs) => sleep(durationMs, ended),
      })
    } catch {
      return undefined // mostly because the window closed
    }
  }

  private async pageLoaded(): Promise<void> {
    this.ended.throwIfAborted()
    const { webContents } = this.window
    for (let waited = 0; waited < LOADING_LIMIT_MS; waited += LOADING_STEP_MS) {
      if (!webContents.isLoadingMainFrame()) return
      await sleep(LOADING_STEP_MS, this.ended)
    }
  }

  /** Runs a page function where the site's own scripts can't interfere; undefined when it fails. */
  private async evaluate(source: string, input: unknown): Promise<unknown> {
    const { webContents } = this.window
    if (this.ended.aborted || !webContents.getURL().startsWith('https://')) return undefined
    return callIsolated(webContents, source, input, {
      limitMs: EVALUATION_LIMIT_MS,
      signal: this.ended,
    })
  }
}

/** A window in the hands of the assistance. `check` and `pause` throw once it has closed. */
export interface AssistedPage {
  pageHandle: WebContents
  evaluateSkeleton: (options: unknown) => Promise<unknown>
  click: (nodeId: number) => Promise<boolean>
  check: () => void
  pause: (durationMs: number) => Promise<void>
}

/** Removes an obstacle or tells the state of the login; undefined when nothing can be said. */
export async function checkLoginWithAssistance(
  session: AssistanceSession,
  page: AssistedPage,
): Promise<AssistLoginCheckResult | undefined> {
  const obstacle = await consult(session, page, 'dismiss-modal')
  const passed = obstacle && (await follow(page, obstacle))
  if (passed) return passed
  const state = await consult(session, page, 'probe-login-state')
  return state && ((await follow(page, state)) ?? classify(state))
}

/** Clicks where the page says that a listed control can be hit; false when it can't. */
export async function clickHitPoint(
  window: Electron.BrowserWindow,
  hitPoint: unknown,
): Promise<boolean> {
  const box = parseHitBox(hitPoint)
  if (!box) return false
  const { webContents } = window
  const zoom = webContents.getZoomFactor() || 1
  const x = Math.round((box.x + box.width / 2) * zoom)
  const y = Math.round((box.y + box.height / 2) * zoom)
  const { width, height } = window.getContentBounds()
  if (x < 0 || y < 0 || x >= width || y >= height) return false
  return clickPage(webContents, { x, y })
}

async function consult(
  session: AssistanceSession,
  { pageHandle, evaluateSkeleton, check }: AssistedPage,
  stage: string,
): Promise<Consultation | undefined> {
  const ask = (screenshot: { includeScreenshot: boolean; requireScreenshot?: boolean }) =>
    session.consult({ stage, pageHandle, evaluateSkeleton, submitEligible: false, ...screenshot })
  let answer = await ask({ includeScreenshot: false })
  check()
  if (answer?.decision.verdict === 'uncertain' && session.canAttempt(stage)) {
    answer = (await ask({ includeScreenshot: true, requireScreenshot: true })) ?? answer
    check()
  }
  return answer
}

async function follow(
  { click, pause }: AssistedPage,
  consultRes: Consultation,
): Promise<AssistLoginCheckResult | undefined> {
  const { verdict, nodeId, hardWallKind, userMessage } = consultRes.decision
  if (verdict === 'hard-wall') {
    return {
      kind: 'advisory-wall',
      verdict: hardWallKind || 'login-required',
      userMessage,
      consultRes,
    }
  }
  if (verdict !== 'act' || !nodeId || !(await click(nodeId))) return undefined
  await pause(REACTION_MS)
  return { kind: 'acted', verdict: 'dismissed-modal', clicked: true, consultRes }
}

function classify(consultRes: Consultation): AssistLoginCheckResult {
  const { verdict, probeState, userMessage } = consultRes.decision
  if (verdict !== 'classify') return { kind: 'uncertain', verdict: 'uncertain', consultRes }
  return probeState === 'logged-in'
    ? { kind: 'reverify-ready', verdict: 'logged-in', userMessage, consultRes }
    : {
        kind: 'advisory-wall',
        verdict: probeState || 'login-required',
        userMessage,
        consultRes,
      }
}

function parseHitBox(value: unknown) {
  if (!isRecord(value) || value.ready !== true || value.hitTest !== true) return undefined
  if (!isRecord(value.target)) return undefined
  const { x, y, width, height } = value.target
  const measured = [x, y, width, height].every(Number.isFinite)
  return measured
    ? ({ x, y, width, height } as Record<'x' | 'y' | 'width' | 'height', number>)
    : undefined
}
