import { randomUUID } from 'node:crypto'
import type { PlatformKey } from '#bridge/platforms.ts'
import type { PublishingStage } from '#bridge/publishing-snapshot.ts'
import { poll, sleep } from '../../core/timers.ts'
import type { ActiveDeadline, ExecuteOptions, Receipt } from '../../publishing/adapter-contract.ts'
import { awaitedInStage } from '../../publishing/manager/publishing-stages.ts'
import { publishFail, type FailureDetails } from '../../publishing/publishing-error.ts'
import { PUBLISHING_PLATFORMS } from '../../publishing/publishing-platforms.ts'
import {
  runPublishingWorkflow,
  type PublishingWorkflow,
  type StepOf,
} from '../../publishing/scripts/publishing-workflow.ts'
import type { PublishingWindow } from '../../publishing/window/window-contract.ts'
import type { CommonCommands, Expected, GuardFlags, Intent } from './common-commands.ts'
import type { RunTexts } from './run-texts.ts'

/** A failure of a platform's step: its code without the platform's prefix, and its message. */
export type Failure = readonly [code: string, message: string]

export interface RunTiming {
  /** Of active time: waits for a person or the platform don't count. */
  timeoutMs: number
  pollMs: number
}

/**
 * Whether the guard of the document on screen lets a publish click pass. One "in-doubt" has closed and not
 * yet told whether a click had passed before. A "spent" one stays closed: an earlier document never told.
 */
export type GuardState = 'closed' | 'open' | 'in-doubt' | 'spent'

/** How often a page is looked at in which a person works, unless they press something. */
const PERSON_POLL_MS = 1000

/** The types in which the runs of two platforms differ. */
export interface RunShape {
  key: PlatformKey
  content: { title: string }
  spec: object
  /** A publishing window, with whatever the platform adds to it. */
  browser: Pick<
    PublishingWindow,
    'window' | 'focus' | 'callUser' | 'stopCalling' | 'awaitStir' | 'diagnostic' | 'retainedOpen'
  >
}

export interface RunStart<Shape extends RunShape> {
  platformKey: Shape['key']
  options: ExecuteOptions<Shape['content']>
  timing: RunTiming
  texts: RunTexts
  workflow: PublishingWorkflow<Shape['key']>
  deadline: ActiveDeadline
  content: Shape['content']
  spec: Shape['spec']
  browser: Shape['browser']
}

/** A run of any platform, as the shared steps see it. */
export type AnyRun = Omit<AdapterRun<RunShape>, 'runSteps'>

/** One execution of one task in its window: what it knows so far, and how it waits and fails. */
export class AdapterRun<Shape extends RunShape> {
  readonly options: ExecuteOptions<Shape['content']>
  readonly timing: RunTiming
  readonly texts: RunTexts
  readonly content: Shape['content']
  readonly browser: Shape['browser']
  /** Ties the page's guard, and the intent that it records, to this run. */
  readonly nonce = randomUUID()

  /** Replaced as the identities of images are pinned, never changed in place. */
  spec: Shape['spec']
  /** Somebody has signed in while the editor was waited for. */
  hasSignedIn = false
  /** The service has granted the submission. A person needs that once, an automatic run for each click. */
  hasGrant = false
  guardState: GuardState = 'closed'
  /** The page's guard has let a publish click of this run pass. */
  confirmed = false
  /** The page's last word on that, read on every poll. Undefined since a submission was granted. */
  intent: Partial<Intent> | undefined = {}
  /** The one public address that this run accepts, unless its page turns out to be another's. */
  resultUrl: string | undefined
  /** Those that have. They are never accepted again. */
  readonly othersArticles = new Set<string>()
  /** Since when the window has shown this run's post, but not the article. */
  articleHiddenSince: number | undefined

  private readonly start: RunStart<Shape>
  private awaited: ReturnType<typeof awaitedInStage>

  constructor(start: RunStart<Shape>) {
    this.start = start
    this.options = start.options
    this.timing = start.timing
    this.texts = start.texts
    this.content = start.content
    this.spec = start.spec
    this.browser = start.browser
  }

  /** Aborts when the engine stops the task or the run's time is up. */
  get signal(): AbortSignal {
    return this.start.deadline.signal
  }

  /** The plan's budgets, in milliseconds. */
  get waits(): PublishingWorkflow<Shape['key']>['waits'] {
    return this.start.workflow.waits
  }

  get expected(): Expected<Shape['spec']> {
    return { ...this.spec, nonce: this.nonce, declareAI: this.options.task.declareAI }
  }

  /** The window with the commands that all platforms answer. */
  get page(): PublishingWindow<CommonCommands> {
    return this.browser as PublishingWindow<CommonCommands>
  }

  /** Whether the guard has answered last time, and not the window for a page that was on its way. */
  get isIntentKnown(): boolean {
    const { intent } = this
    return intent !== undefined && !('loading' in intent || 'login' in intent)
  }

  /** Whether the platform may have the post, also where no click was seen to pass. */
  get mayBeSent(): boolean {
    // An automatic run clicks as soon as it may, and can end before it hears what became of that.
    const isUnheard = this.options.automatic && this.hasGrant && !this.isIntentKnown
    return this.confirmed || isUnheard || ['in-doubt', 'spent'].includes(this.guardState)
  }

  /** Active time, which stands still while a person or the platform is waited for. */
  now(): number {
    return this.start.deadline.now()
  }

  stage(stage: PublishingStage): void {
    this.signal.throwIfAborted()
    this.options.onStage(stage)
    const isByHand = !this.options.automatic
    const awaited = awaitedInStage(stage, { isByHand })
    if (awaited === 'person' && this.awaited !== 'person') this.browser.callUser()
    if (awaited !== 'person' && this.awaited === 'person') this.browser.stopCalling()
    this.awaited = awaited
  }

  sleep(durationMs: number): Promise<void> {
    return sleep(durationMs, this.signal)
  }

  /** Asks until the test answers something, and gives up with undefined when the budget is spent. */
  poll<T>(
    budgetMs: number,
    test: () => Promise<T | false | null | undefined>,
    pollMs = this.timing.pollMs,
  ): Promise<T | undefined> {
    const now = () => this.now()
    return poll({ limitMs: budgetMs, everyMs: pollMs, signal: this.signal, now }, async () => {
      const answer = await test()
      if (!answer && this.awaited === 'person') {
        await this.browser.awaitStir(PERSON_POLL_MS - pollMs)
      }
      return answer
    })
  }

  /** As `poll`, but a spent budget fails the run. */
  async wait<T>(
    budgetMs: number,
    failure: Failure,
    test: () => Promise<T | false | null | undefined>,
  ): Promise<T> {
    return (await this.poll(budgetMs, test)) ?? this.fail(failure)
  }

  fail([code, message]: Failure, diagnostic?: FailureDetails): never {
    const { errorPrefix } = PUBLISHING_PLATFORMS[this.start.platformKey]
    publishFail(`${errorPrefix}_${code}`, message, diagnostic)
  }

  /** Prepares the editor, in the order of the task's plan. */
  runSteps(handlers: Record<StepOf<Shape['key']>, () => unknown>): Promise<void> {
    const { platformKey, workflow } = this.start
    return runPublishingWorkflow(platformKey, workflow, handlers, this.signal)
  }

  /** Tells the page's guard what to expect and whether a click may pass. False when it isn't there. */
  async guard(flags: GuardFlags & Record<string, unknown>): Promise<boolean> {
    const answer = await this.page.command('guard', { ...this.expected, ...flags })
    return answer.installed === true
  }

  receipt(url: string): Receipt {
    return { url, contentHash: this.options.article.contentHash }
  }
}
