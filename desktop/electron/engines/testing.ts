/*
 * Supplies sample data and browserless engine windows for tests. The samples build on the
 * catalogue's addresses and on each other, so page, conversation, checkpoint and login of one
 * engine agree. A fake window calls the test's script at named steps, where the test can wait,
 * throw or alter the window, and it records what was sent and recovered. Closing is the state that
 * all its steps share: it ends a step under way and makes later ones fail.
 */
import type { EngineKey } from '#bridge/platforms.ts'
import { UserFacingError } from '#bridge/user-facing-error.ts'
import type { AssistLoginCheckResult } from '../accounts/binding/login-assistance.ts'
import type { PackBinding } from '../packs/page-pack.ts'
import { ENGINE_TARGETS } from './catalogue/engine-catalogue.ts'
import type { EngineState } from './catalogue/engine-state.ts'
import { engineFail, failIfCancelled, type EngineFailure } from './engine-failure.ts'
import type { AnswerRead, PageState } from './page-contract.ts'
import { answerCheckpoint, type AnswerCheckpoint } from './proofs/answer-checkpoint.ts'
import { builtinMonitorScripts, monitorScriptBinding } from './scripts/monitor-scripts.ts'
import type {
  Answered,
  AskOptions,
  CreateEngineWindow,
  EngineSnapshot,
  EngineWindowOptions,
  MonitorEngineWindow,
  RecoverOptions,
  WaitReason,
} from './window/engine-window-types.ts'

/**
 * Needs an engine with at least one cookie name in the catalogue, since the first one is used.
 */
export function sampleLogin(engine: EngineKey, value = 'secret'): EngineState {
  const { url, cookies } = ENGINE_TARGETS[engine]
  const { origin, hostname } = new URL(url)
  const cookie = {
    name: cookies[0]!,
    value,
    domain: hostname,
    path: '/',
    hostOnly: true,
    secure: true,
  }
  return { origin, cookies: [cookie], localStorage: {}, sessionStorage: {} }
}

/** A chat page on which the user is signed in. */
export function samplePage(engine: EngineKey, changes: Partial<PageState> = {}): PageState {
  const flags = { loginRequired: false, logout: false, challenge: false, requestFailed: false }
  return { url: ENGINE_TARGETS[engine].url, identity: true, composer: true, ...flags, ...changes }
}

/**
 * The leading slash replaces the whole path of the start page and keeps its origin: a start page
 * at /chat/new also becomes /chat/12345678.
 */
export function sampleConversation(engine: EngineKey): string {
  return new URL('/chat/12345678', ENGINE_TARGETS[engine].url).href
}

/** A finished conversation with these answers. */
export function sampleRead(
  url: string,
  answers: string[],
  changes: Partial<AnswerRead> = {},
): AnswerRead {
  return {
    answers: answers.map((answer) => ({
      answer,
      citations: [],
      competitorText: answer,
      competitorHints: [],
    })),
    turnCount: answers.length,
    streaming: false,
    userSeen: true,
    latestUserMatches: true,
    inputEmpty: true,
    finished: true,
    url,
    ...changes,
  }
}

/**
 * Compares a read without answers with a later one that holds one answer at a conversation's
 * address. The assertion at the end relies on this pair giving a checkpoint.
 */
export function sampleCheckpoint(engine: EngineKey, question: string): AnswerCheckpoint {
  const baseline = sampleRead(ENGINE_TARGETS[engine].url, [])
  return answerCheckpoint(
    engine,
    question,
    baseline,
    sampleRead(sampleConversation(engine), ['答']),
  )!
}

/** Where a fake window lets a test wait, throw or change its `page`. */
export type FakeStep = 'open' | 'snapshot' | 'type' | 'sent' | 'answer' | 'recover'
export type FakeScript = (step: FakeStep, window: FakeEngineWindow) => unknown

/**
 * Engine windows without a browser. Asking takes the real order: "type", the send intent, the send,
 * "sent", the checkpoint, "answer". `sends` lists what the engines would have charged for.
 */
export function fakeEngineWindows(script: FakeScript = () => {}) {
  const windows: FakeEngineWindow[] = []
  // The window joins the list before its first step, so a test can also inspect one that failed to
  // open. Such a window is disposed of before the error goes on, because the caller never receives
  // it to close it.
  const createWindow: CreateEngineWindow = async (options) => {
    failIfCancelled(options.signal)
    const window = new FakeEngineWindow(options, script)
    windows.push(window)
    await window.pass('open').catch(async (error: unknown) => {
      await window.dispose()
      throw error
    })
    return window
  }
  // Worked out at each call from all windows, closed ones included, in the order in which the
  // windows were created rather than that of the sends.
  const sends = () =>
    windows.flatMap(({ engine, sent }) => sent.map((question) => ({ engine, question })))
  return { createWindow, windows, sends }
}

/**
 * Plays one engine window. Public fields such as page, answer and assistance are meant to be set
 * by the script or the test; sent, recoveries, retainedFor and focusCount record what was done to
 * it.
 */
class FakeEngineWindow implements MonitorEngineWindow {
  readonly options: EngineWindowOptions
  readonly engine: EngineKey
  readonly pageScripts: PackBinding
  readonly sent: string[] = []
  readonly recoveries: RecoverOptions[] = []
  page: PageState
  /** What it answers; by default a text that names the question. */
  answer: string | undefined
  assistance: AssistLoginCheckResult | null = null
  retainedFor: WaitReason | undefined
  focusCount = 0
  closed = false
  private readonly script: FakeScript
  private markClosed = () => {}
  /**
   * Has to come after markClosed: initialisers run in order, and the promise puts its resolver
   * there at once. The other way round, the empty function would overwrite the resolver and a
   * close would never end a waiting step.
   */
  private readonly closing = new Promise<void>((resolve) => (this.markClosed = resolve))

  constructor(options: EngineWindowOptions, script: FakeScript) {
    this.options = options
    this.script = script
    this.engine = options.engine
    // Without scripts in the options, the window is bound to the built-in ones with sequence 0.
    this.pageScripts = monitorScriptBinding(options.scripts ?? builtinMonitorScripts(this.engine))
    this.page = samplePage(this.engine, options.recovery && { url: options.recovery.url })
    // A signal that is already aborted fires no event; createWindow checks for that before it
    // builds the window.
    options.signal?.addEventListener('abort', this.close)
  }

  /** As the user would. */
  readonly close = (): void => {
    if (this.closed) return
    this.closed = true
    this.markClosed()
    this.options.onClosed?.()
  }

  /** A closed window ends the step, however long the script takes. */
  async pass(step: FakeStep): Promise<void> {
    this.check()
    // Closing resolves the race instead of rejecting it; the check that follows turns it into the
    // ENGINE_WINDOW_CLOSED error. An error from the script passes straight through.
    await Promise.race([this.script(step, this), this.closing])
    this.check()
  }

  async snapshot(): Promise<EngineSnapshot> {
    await this.pass('snapshot')
    const { page } = this
    // Only these four flags count: a page with challenge set is not logged in, while logout or
    // requestFailed alone changes nothing.
    const loggedIn = page.identity && page.composer && !page.loginRequired && !page.challenge
    return { page, state: this.state(), loggedIn }
  }

  async ask(
    question: string,
    { signal, beforeSubmit, onCheckpoint }: AskOptions = {},
  ): Promise<Answered> {
    signal?.addEventListener('abort', this.close)
    try {
      // The listener above misses a signal that was aborted earlier, hence this check before the
      // first step.
      failIfCancelled(signal)
      await this.pass('type')
      // The last point at which a failure costs nothing: if this callback throws or the window
      // closes meanwhile, the question is not recorded as sent.
      await beforeSubmit?.()
      this.check()
      // From here the question counts as sent, even if a later step throws. The page moves to the
      // conversation before "sent", so the script already sees the new address.
      this.sent.push(question)
      this.page.url = sampleConversation(this.engine)
      await this.pass('sent')
      await onCheckpoint?.(sampleCheckpoint(this.engine, question))
      await this.pass('answer')
      return this.answered(question)
    } catch (error) {
      // An abort closes the window, so the failed step reports a closed window. Asking the signal
      // first turns that into the cancellation that it was.
      failIfCancelled(signal)
      throw error
    } finally {
      signal?.removeEventListener('abort', this.close)
    }
  }

  async recover(question: string, options: RecoverOptions = {}): Promise<Answered> {
    // Noted before the step, so a recovery that fails is listed too. Nothing is added to sent,
    // because recovering doesn't ask again.
    this.recoveries.push(options)
    await this.pass('recover')
    failIfCancelled(options.signal)
    return this.answered(question)
  }

  async recoverCheckpoint(question: string): Promise<AnswerCheckpoint | null> {
    // Without a send there is nothing to recover, and the answer is null even for a closed window.
    // The question isn't compared with those that were sent.
    if (this.sent.length === 0) return null
    this.check()
    return sampleCheckpoint(this.engine, question)
  }

  async assistLoginCheck(): Promise<AssistLoginCheckResult | null> {
    return this.assistance
  }

  /**
   * Returns the error for the caller to throw, and works on a closed window as well.
   */
  async diagnose(code: string): Promise<EngineFailure> {
    const diagnostic = {
      engine: this.engine,
      sceneDocumentCount: 1,
      pageBundlePending: Promise.resolve(null),
    }
    return Object.assign(new UserFacingError(code, '引擎登录检测需要处理'), { diagnostic })
  }

  async focus(): Promise<void> {
    this.check()
    this.focusCount += 1
  }

  async retainForHuman(reason: WaitReason = 'verification'): Promise<void> {
    this.check()
    // A window kept for the user must outlive its task, so the signal given at creation no longer
    // closes it. close and dispose still do.
    this.options.signal?.removeEventListener('abort', this.close)
    this.retainedFor = reason
  }

  async dispose(): Promise<void> {
    this.close()
  }

  private check(): void {
    if (this.closed) engineFail('ENGINE_WINDOW_CLOSED', '引擎窗口已关闭')
  }

  private state(): EngineState {
    return this.options.seed ?? sampleLogin(this.engine)
  }

  private answered(question: string): Answered {
    // The default replaces only undefined, so a test can set an empty answer and get it back as it
    // is.
    const { engine, answer = `关于${question}的回答` } = this
    const origin = {
      engine,
      source: 'desktop-engine',
      engineUrl: sampleConversation(engine),
    } as const
    const observedAt = new Date().toISOString()
    const observation = { ...origin, observedAt, answer, error: '', citations: [], competitors: [] }
    return { observation, state: this.state() }
  }
}
