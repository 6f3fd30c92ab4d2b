import type { PublishingStage } from '#bridge/publishing-snapshot.ts'
import { sleep } from '../../../core/timers.ts'
import type { ClickResult } from '../../../publishing/window/window-contract.ts'
import type { StepRow } from './step-row.ts'

/** A page's answer, of which nothing is certain: compare its flags with `true`. */
export type Reply = Readonly<Record<string, unknown>>

export interface StepWindow {
  url(): string
  command(name: string, input?: object): Promise<object>
  clickCommand(name: string, input?: object): Promise<ClickResult>
}

/** What the adapter hands to every stage of the long road. */
export interface StageOptions {
  signal?: AbortSignal
  /** The run's clock, which stands still while the run is paused. */
  now?: () => number
  /** On that clock. */
  deadline?: number
  pollMs?: number
  onStage?: (stage: PublishingStage) => void
  onDiagnostic?: (row: StepRow) => void
}

interface StepRules {
  /** The stage's time when the options name no deadline. */
  defaultMs: number
  /** What a read answers once the time is up. */
  timeoutReason: string
  toRow: (command: string, reply: Reply) => StepRow
}

/** One stage's way to its page: nothing is sent once the address has changed or the time is up. */
export class Steps {
  readonly now: () => number
  readonly deadline: number
  readonly pollMs: number
  private readonly browser: StepWindow
  private readonly options: StageOptions
  private readonly rules: StepRules
  private readonly href: string
  private hasLeft = false

  constructor(browser: StepWindow, options: StageOptions, rules: StepRules) {
    this.browser = browser
    this.options = options
    this.rules = rules
    this.now = options.now ?? Date.now
    this.deadline = options.deadline ?? this.now() + rules.defaultMs
    this.pollMs = options.pollMs ?? 100
    this.href = browser.url()
  }

  /** Throws when the run was stopped. A return to the first address brings no stage back to life. */
  live(): boolean {
    this.options.signal?.throwIfAborted()
    this.hasLeft ||= this.browser.url() !== this.href
    return !this.hasLeft && this.now() < this.deadline
  }

  /** "document-changed" once `live` has seen another address, else the given reason. */
  reason(otherwise = this.rules.timeoutReason): string {
    return this.hasLeft ? 'document-changed' : otherwise
  }

  /** An answer that comes too late, or from another document, is replaced by a refusal. */
  async read(name: string, input: object = {}): Promise<Reply> {
    if (!this.live()) return { ready: false, reason: this.reason() }
    const reply = (await this.browser.command(name, input)) as Reply
    if (!this.live()) return { ready: false, reason: this.reason() }
    this.tell(name, reply)
    return reply
  }

  /** One native click on what "<action>-target" names. False when it doesn't count: never try again. */
  async click(action: string, input: object = {}): Promise<boolean> {
    if (!this.live()) return false
    const result = await this.browser.clickCommand(`${action}-target`, input)
    this.tell(`native-${action}`, result)
    return this.live() && result.clicked && result.action === action && result.step === action
  }

  pause(durationMs = this.pollMs): Promise<void> {
    return sleep(Math.max(1, durationMs), this.options.signal)
  }

  tell(command: string, reply: object): void {
    try {
      this.options.onDiagnostic?.(Object.freeze(this.rules.toRow(command, reply as Reply)))
    } catch {
      // Diagnostics never change the course of a run.
    }
  }
}

/** Whether a reply names the control of this action, with nothing over it. */
export function isTargetOf(action: string, reply: Reply): boolean {
  const { ready, hitTest, step } = reply
  return ready === true && hitTest === true && reply.action === action && step === action
}
