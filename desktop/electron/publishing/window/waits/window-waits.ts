import type { RuntimeContext } from '../../adapter-contract.ts'
import refreshSafe from '../../observer/page/refresh-safe.page.ts?page'
import type { RuntimeStateInput } from '../../observer/observer-contract.ts'
import type { CommandRunner } from '../commands/command-runner.ts'
import { callScript } from '../commands/command-scripts.ts'
import type { ControlledWindow } from '../host/controlled-window.ts'
import type { NavigationGate } from '../navigation/navigation-gate.ts'
import type { WindowDiagnostics } from '../observation/window-diagnostics.ts'
import { parsePageState, type PageState } from '../reads/page-state.ts'
import {
  createPublishingRuntime,
  type PublishingRuntime,
  type RuntimeCheckContext,
} from './runtime-check.ts'
import { WaitRefresh, type AwaitedState } from './wait-refresh.ts'

const SAFETY_TEST_LIMIT_MS = 1500

export interface WindowWaitsOptions {
  controlled: ControlledWindow
  context: RuntimeContext | undefined
  policy: unknown
  runner: CommandRunner
  gate: NavigationGate
  diagnostics: WindowDiagnostics
}

/** Gives the runtime check and the wait refresh a window to work on, and lets the one drive the other. */
export class WindowWaits {
  private readonly options: WindowWaitsOptions
  private readonly runtime: PublishingRuntime
  private readonly waitRefresh: WaitRefresh

  constructor(options: WindowWaitsOptions) {
    const { controlled, context, policy, gate } = options
    const { definition, signal } = controlled
    this.options = options
    this.waitRefresh = new WaitRefresh({
      url: () => controlled.address,
      loading: () => controlled.isLoading,
      safe: () => this.isSafeToReload(),
      refresh: (href) => gate.load(href),
      signal,
      definition,
    })
    this.runtime = createPublishingRuntime({
      policy,
      observe: (input) => this.observe(input),
      context: context && this.withRefresh(context),
      signal,
      errorPrefix: definition.errorPrefix,
      followPendingReview: definition.followPendingReview,
    })
  }

  check({ isLook = false } = {}): Promise<void> {
    const nonce = this.options.runner.guard?.input.nonce
    return this.runtime.check({ isLook, ...(typeof nonce === 'string' && { nonce }) })
  }

  submitted(): void {
    this.runtime.submitted()
  }

  async refresh(awaited: AwaitedState): Promise<boolean> {
    try {
      return await this.waitRefresh.check(awaited)
    } finally {
      this.options.diagnostics.note(this.waitRefresh.stats())
    }
  }

  async isSafeToReload(): Promise<boolean> {
    const { controlled } = this.options
    if (!controlled.isOnCommandHost) return false
    const signal = controlled.stopped
    const script = callScript(refreshSafe)
    return (await controlled.tryScript(script, SAFETY_TEST_LIMIT_MS, { signal })) === true
  }

  private async observe(input: RuntimeStateInput): Promise<PageState> {
    const { controlled, runner, diagnostics } = this.options
    const { platformKey } = controlled.definition
    const seen = parsePageState(await runner.run('runtime-state', { ...input, platformKey }))
    diagnostics.recordResult(seen)
    return seen
  }

  private withRefresh(context: RuntimeContext): RuntimeCheckContext {
    return {
      ...context,
      onVerification: (isWaiting) => {
        const { controlled } = this.options
        if (isWaiting) controlled.callUser()
        context.onVerification?.(isWaiting)
        if (!isWaiting && !context.isPersonAtDraft?.()) controlled.stopCalling()
      },
      onExternalState: async (state, seen) => {
        context.onExternalState?.(state)
        if (state === 'account-action') await this.refresh(seen)
        else this.waitRefresh.reset()
      },
      onPendingReview: async (seen) => {
        await context.onPendingReview?.()
        await this.refresh(seen)
      },
      onPublishedResult: async (seen) => {
        await context.onPublishedResult?.()
        await this.refresh(seen)
      },
    }
  }
}
