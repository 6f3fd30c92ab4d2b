import { randomUUID } from 'node:crypto'
import { sleep } from '../../../../core/timers.ts'
import type { XiaohongshuHost } from '../../xiaohongshu-commands.ts'
import type { AttemptAnswer, AttemptPhase, AttemptRequest } from '../source-commands.ts'
import { sanitizeXiaohongshuAiDiagnostics, type AiResult } from './ai-diagnostics.ts'

export type AttemptWindow = Pick<XiaohongshuHost, 'url' | 'command' | 'clickCommand'>

export interface AttemptOptions {
  signal?: AbortSignal
  timeoutMs?: number
  pollMs?: number
}

const MAX_WAIT_MS = 3000
const MAX_POLL_MS = 100

const CLICKS = {
  guide: {
    command: 'ai-guide-close-target',
    action: 'dismiss-image-guide',
    phase: 'guide-closed',
    unavailable: 'guide-unavailable',
  },
  open: {
    command: 'ai-open-target',
    action: 'open-declaration',
    phase: 'opened',
    unavailable: 'open-target-unavailable',
  },
  select: {
    command: 'ai-select-target',
    action: 'select-ai',
    phase: 'selected',
    unavailable: 'select-target-unavailable',
  },
} as const

/** Ends an attempt; its message is the stage. */
export class AttemptStopped extends Error {}

/** The host's side of one attempt. Each of its clicks is made once, and recorded in the page. */
export class NativeAttempt {
  private readonly window: AttemptWindow
  private readonly options: AttemptOptions
  private readonly href: string
  private readonly request: AttemptRequest
  private readonly facts: Record<string, boolean> = { attempted: true }

  constructor(window: AttemptWindow, options: AttemptOptions, mode: { guideOnly?: true } = {}) {
    this.window = window
    this.options = options
    this.href = window.url()
    this.request = { attemptNonce: randomUUID(), ...mode }
  }

  /** `steps` answers the stage at which the attempt has ended well. */
  async run(steps: (begun: Partial<AttemptAnswer>) => Promise<string>): Promise<AiResult> {
    try {
      const begun = await this.inDocument(() =>
        this.window.command('ai-native-begin', this.request),
      )
      this.facts.available = begun.available === true
      return this.result(await steps(requireReady(begun)))
    } catch (error) {
      await this.recordFailure()
      if (error instanceof AttemptStopped) return this.result(error.message)
      const stage = this.options.signal?.aborted ? 'cancelled' : 'command-failed'
      if (error instanceof Error) Reflect.set(error, 'xiaohongshuAiDiagnostics', this.result(stage))
      throw error
    }
  }

  async click(kind: keyof typeof CLICKS): Promise<void> {
    const { window, request } = this
    const { command, action, phase, unavailable } = CLICKS[kind]
    const target = await this.inDocument(() => window.command(command, request))
    if (!target.ready) {
      const stage = target.reason === 'obscured' ? `${kind}-obscured` : target.stage
      throw new AttemptStopped(stage ?? unavailable)
    }
    const click = await this.inDocument(() => window.clickCommand(command, request))
    this.facts[`${kind}Clicked`] = click.clicked
    if (!click.clicked && click.reason === 'input-not-ready' && kind !== 'guide') {
      throw new AttemptStopped('native-input-unavailable')
    }
    if (!click.clicked || click.action !== action || click.step !== `ai-${kind}`) {
      throw new AttemptStopped(`${kind}-click-failed`)
    }
    requireReady(await this.inDocument(() => this.complete(phase)))
  }

  /** Whether the control is still there afterwards. */
  async clickLegacyControl(): Promise<boolean> {
    const input = { write: true, attemptNonce: this.request.attemptNonce }
    const { available } = await this.inDocument(() => this.window.command('ai', input))
    this.facts.available = available === true
    return this.facts.available
  }

  async waitFor(
    isReached: (state: Partial<AttemptAnswer>) => boolean,
    timeoutStage: string,
  ): Promise<Partial<AttemptAnswer>> {
    const { signal, timeoutMs = 1500, pollMs = 25 } = this.options
    const end = Date.now() + Math.min(timeoutMs, MAX_WAIT_MS)
    const readState = () => this.window.command('ai-native-state', this.request)
    for (;;) {
      const state = requireReady(await this.inDocument(readState))
      if (isReached(state)) return state
      if (Date.now() >= end) throw new AttemptStopped(timeoutStage)
      await sleep(Math.min(pollMs, MAX_POLL_MS), signal)
    }
  }

  private async inDocument<T>(step: () => Promise<T>): Promise<T> {
    this.options.signal?.throwIfAborted()
    const answer = await step()
    if (this.window.url() !== this.href) throw new AttemptStopped('document-changed')
    return answer
  }

  private complete(phase: AttemptPhase) {
    return this.window.command('ai-native-complete', { ...this.request, phase })
  }

  private async recordFailure(): Promise<void> {
    this.facts.available = false
    try {
      if (!this.options.signal?.aborted && this.window.url() === this.href) {
        await this.complete('failed')
      }
    } catch {
      // The attempt's own failure counts.
    }
  }

  private result(stage: string): AiResult {
    return { ...sanitizeXiaohongshuAiDiagnostics({ ...this.facts, stage }), verified: false }
  }
}

function requireReady(answer: Partial<AttemptAnswer>): Partial<AttemptAnswer> {
  if (answer.ready !== true) throw new AttemptStopped(answer.stage)
  return answer
}
