import { isSha256 } from '#bridge/identifiers.ts'
import { isRecord } from '#bridge/shapes.ts'
import { membersOf } from '../../../core/foreign-data.ts'
import { isTimeUp, within } from '../../../core/time-limit.ts'
import { collectDiagnosticBundle } from '../../../diagnostics/bundles/bundle-capture.ts'
import type { PageFailureBundle } from '../../../diagnostics/bundles/page-bundle.ts'
import {
  ARTICLE_COUNTS,
  EDITOR_COUNTS,
  PROMPTS,
  PUBLIC_PAGE_FLAGS,
} from '../../../diagnostics/events/diagnostic-words.ts'
import {
  safePageDiagnostic,
  safePublishingTrace,
} from '../../../diagnostics/events/page-details.ts'
import { diagnosticPublicUrl } from '../../../diagnostics/events/public-url.ts'
import { each, flag, pick, whole, word } from '../../../diagnostics/events/value-readers.ts'
import { DAY_MS } from '../../../core/beijing-time.ts'
import type { FailureDetails } from '../../publishing-error.ts'
import type { CommandAnswer, CommandRunner } from '../commands/command-runner.ts'
import { publishingSnapshotScript } from '../commands/command-scripts.ts'
import type { ControlledWindow } from '../host/controlled-window.ts'
import type { WindowScripts } from '../host/window-scripts.ts'
import { observePage, type ResourceFailureListener } from './page-observation.ts'

const SAMPLE_INTERVAL_MS = 10_000
const SNAPSHOT_DEADLINE_MS = 3000
const SNAPSHOT_LIMIT_MS = 3500

const ANSWER_FACTS = {
  ...each([...EDITOR_COUNTS, ...ARTICLE_COUNTS], whole(0, 256)),
  ...each(PUBLIC_PAGE_FLAGS, flag),
  promptType: word(PROMPTS),
}

/** Remembers what happened in a window, for the report of a failure or a stall. Outlives the window. */
export class WindowDiagnostics {
  private readonly controlled: ControlledWindow
  private readonly scripts: WindowScripts
  private readonly runner: CommandRunner
  private readonly observation: { snapshot(): FailureDetails }
  private readonly failureListeners = new Set<ResourceFailureListener>()
  private readonly openedAt = Date.now()
  private readonly facts: FailureDetails = {}
  private windowFacts: FailureDetails = {}
  private lastInspect: FailureDetails = {}
  private lastCommand: string | undefined
  private trace: FailureDetails[] = []
  private sampledAt = 0

  constructor(controlled: ControlledWindow, scripts: WindowScripts, runner: CommandRunner) {
    const { definition, window, page, session } = controlled
    const { accepted } = scripts
    this.controlled = controlled
    this.scripts = scripts
    this.runner = runner
    const { failureListeners } = this
    this.observation = observePage(
      definition.platformKey,
      page,
      session.webRequest,
      failureListeners,
    )
    this.note({
      pageScripts: { source: accepted.source, sequence: accepted.sequence },
      scriptContract: accepted.contract,
      ...(accepted.source === 'pack' &&
        isSha256(accepted.sha256) && { scriptSha256: accepted.sha256 }),
    })
    window.on('close', () => this.measure())
    window.on('closed', () => failureListeners.clear())
  }

  report(): FailureDetails {
    this.measure()
    const { trace, lastCommand } = this
    return {
      ...this.windowFacts,
      ...this.facts,
      ...(trace.length > 0 && { commandTrace: safePublishingTrace(trace) }),
      ...this.observation.snapshot(),
      ...(lastCommand && { lastCommand }),
    }
  }

  note(facts: FailureDetails): void {
    Object.assign(this.facts, facts)
  }

  onResourceFailure(listener: ResourceFailureListener): () => void {
    this.failureListeners.add(listener)
    return () => void this.failureListeners.delete(listener)
  }

  async recordCommand(name: string, answer: CommandAnswer, startedAt: number): Promise<void> {
    const elapsedMs = Math.min(startedAt - this.openedAt, DAY_MS)
    const durationMs = Math.min(Date.now() - startedAt, DAY_MS)
    const rows = safePublishingTrace([{ ...answer, command: name, elapsedMs, durationMs }])
    if (rows.length > 0) this.trace = safePublishingTrace([...this.trace, ...rows])
    this.lastCommand = name
    this.note(pick(isRecord(answer.diagnostic) ? answer.diagnostic : answer, ANSWER_FACTS))
    if (name !== 'inspect') return
    this.lastInspect = {
      lastInspectReady: answer.ready === true,
      lastInspectLogin: answer.login === true,
      lastInspectLoading: answer.loading === true,
      ...(typeof answer.blank === 'boolean' && { lastInspectBlank: answer.blank }),
    }
    if (Date.now() - this.sampledAt >= SAMPLE_INTERVAL_MS) await this.samplePage()
  }

  recordResult({ state, titleMatched }: { state?: string; titleMatched?: boolean }): void {
    if (state !== undefined) this.note({ lastResultState: state })
    if (titleMatched !== undefined) this.note({ lastResultTitleMatched: titleMatched })
  }

  /** Notes how the page is built. When it doesn't tell, the last sample stays. */
  async samplePage(): Promise<void> {
    this.sampledAt = Date.now()
    const input = { diagnostic: true, platformKey: this.controlled.definition.platformKey }
    const answer = await this.runner.run('runtime-state', input).catch(() => undefined)
    const sampledAtMs = Math.min(Date.now() - this.openedAt, DAY_MS)
    const pageDiagnostic = safePageDiagnostic({ ...answer, sampledAtMs })
    if (pageDiagnostic) this.note({ pageDiagnostic })
  }

  collectBundle(signal?: AbortSignal): Promise<PageFailureBundle> {
    return collectDiagnosticBundle({
      platformKey: this.controlled.definition.platformKey,
      pageScripts: this.facts.pageScripts,
      snapshot: () => this.snapshot(),
      signal,
    })
  }

  /** Works after the execution has stopped, which is when it is wanted. */
  private async snapshot(): Promise<unknown> {
    const { controlled } = this
    if (controlled.isGone) return { unavailable: 'window-closed' }
    if (!controlled.isOnCommandHost) return { unavailable: 'unsupported-origin' }
    const document = controlled.document()
    const script = publishingSnapshotScript(this.scripts.runtimeState, {
      platformKey: controlled.definition.platformKey,
      href: document.href,
      deadline: Date.now() + SNAPSHOT_DEADLINE_MS,
    })
    const answer = await within(
      SNAPSHOT_LIMIT_MS,
      controlled.closed,
      controlled.evaluate(script),
    ).catch((error: unknown) => {
      if (!isTimeUp(error) && document.isCurrent()) throw error
      return { value: { unavailable: 'snapshot-timeout' } }
    })
    if (!document.isCurrent()) return { unavailable: 'document-changed' }
    return membersOf(answer).value
  }

  private measure(): void {
    const { isGone, window, page, address, definition } = this.controlled
    if (isGone) return
    const [width, height] = window.getContentSize()
    const publicUrl = diagnosticPublicUrl(definition.platformKey, address)
    this.windowFacts = {
      width,
      height,
      zoom: page.getZoomFactor(),
      windowFocused: window.isFocused(),
      pageLoading: page.isLoadingMainFrame(),
      ...this.lastInspect,
      ...(publicUrl && { publicUrl }),
    }
  }
}
