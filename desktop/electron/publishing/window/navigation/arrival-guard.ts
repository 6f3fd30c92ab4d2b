import { isText } from '#bridge/shapes.ts'
import { within } from '../../../core/time-limit.ts'
import { callScript } from '../commands/command-scripts.ts'
import type { ControlledWindow } from '../host/controlled-window.ts'
import endArrival from '../page/end-arrival.page.ts?page'
import type { Arrival } from '../page/arrival-end.ts'
import holdArrival from '../page/hold-arrival.page.ts?page'

/** As long as a command may take. */
const HOLD_LIMIT_MS = 5000
const RELEASE_LIMIT_MS = 1000
/** The browser makes this world for each document, beside the one in which commands run. */
const WORLD = 'vyr-arrival'
const MARK_LENGTH = 100

/**
 * No command reaches a document until its last image has loaded, and by then somebody may have clicked in
 * it. So each that comes after the guarded one holds publish clicks back by itself until its guard stands.
 */
export class ArrivalGuard {
  private readonly controlled: ControlledWindow
  private draft: readonly string[] = []
  /** The identifier of the script that new documents run. */
  private script: Promise<unknown> | undefined

  constructor(controlled: ControlledWindow) {
    this.controlled = controlled
  }

  /** By its title and text the page knows the draft, wherever the platform shows it again. */
  async hold({ title, text }: Record<string, unknown>): Promise<void> {
    this.draft = [title, text]
      .filter((part) => isText(part, 1, Infinity))
      .map((part) => part.slice(0, MARK_LENGTH))
    // After a failure the next guard tries again.
    this.script ??= this.install().catch(() => (this.script = undefined))
    await this.waitFor(this.script, HOLD_LIMIT_MS)
  }

  /**
   * Whoever has the window publishes as they please, also in a document that no command reaches yet. Where
   * the platform may have the draft, they are told before they do.
   */
  async release({ mayBeSent }: { mayBeSent: boolean }): Promise<void> {
    const { script } = this
    this.script = undefined
    if (!script) return
    const handover = async (): Promise<void> => {
      await this.send('Page.removeScriptToEvaluateOnNewDocument', { identifier: await script })
      if (mayBeSent) await this.install({ isTheirs: true })
      await this.endInPage(mayBeSent)
    }
    await this.waitFor(handover(), RELEASE_LIMIT_MS)
  }

  /** Lets clicks pass in the document on screen, which gets no guard. */
  async end(): Promise<void> {
    if (this.script) await this.waitFor(this.endInPage(), RELEASE_LIMIT_MS)
  }

  private async install(state: Pick<Arrival, 'isTheirs'> = {}): Promise<unknown> {
    await this.send('Page.enable')
    const source = callScript(holdArrival, { ...state, draft: this.draft })
    const script = { source, worldName: WORLD }
    const answer = await this.send('Page.addScriptToEvaluateOnNewDocument', script)
    return Reflect.get(Object(answer), 'identifier')
  }

  /** Past the commands, which a page that loads doesn't get. */
  private endInPage(mayBeSent = false): Promise<unknown> {
    return this.send('Runtime.evaluate', { expression: callScript(endArrival, mayBeSent) })
  }

  private async send(method: string, parameters?: object): Promise<unknown> {
    return this.controlled.page.debugger.sendCommand(method, parameters)
  }

  /** A page that is busy answers late, and what was sent still comes about. */
  private async waitFor(work: Promise<unknown>, limitMs: number): Promise<void> {
    await within(limitMs, this.controlled.closed, work).catch(() => {})
  }
}
