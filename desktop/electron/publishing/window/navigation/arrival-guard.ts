import { isText } from '#bridge/shapes.ts'
import { within } from '../../../core/time-limit.ts'
import { callScript } from '../commands/command-scripts.ts'
import type { ControlledWindow } from '../host/controlled-window.ts'
import endArrival from '../page/end-arrival.page.ts?page'
import holdArrival from '../page/hold-arrival.page.ts?page'

/** As long as a command may take. */
const HOLD_LIMIT_MS = 5000
const RELEASE_LIMIT_MS = 1000
/** The browser makes it for each document, beside the one in which commands run. */
const WORLD = 'vyr-arrival'
const MARK_LENGTH = 100

/**
 * No command reaches a document until its last image has loaded, and by then somebody may have clicked in
 * it. So each that comes after the guarded one holds publish clicks back by itself until its guard stands.
 */
export class ArrivalGuard {
  private readonly controlled: ControlledWindow
  /** The identifier of the script that new documents run. */
  private script: Promise<unknown> | undefined

  constructor(controlled: ControlledWindow) {
    this.controlled = controlled
  }

  /** By its title and text the page knows the draft, wherever the platform shows it again. */
  async hold({ title, text }: Record<string, unknown>): Promise<void> {
    const draft = [title, text]
      .filter((part) => isText(part, 1, Infinity))
      .map((part) => part.slice(0, MARK_LENGTH))
    // After a failure the next guard tries again.
    this.script ??= this.install(callScript(holdArrival, draft)).catch(
      () => (this.script = undefined),
    )
    await this.waitFor(this.script, HOLD_LIMIT_MS)
  }

  /** Whoever has the window publishes as they please, also in a document that no command reaches yet. */
  async release(): Promise<void> {
    const { script } = this
    this.script = undefined
    if (!script) return
    const removal = script.then((identifier) => this.remove(identifier))
    await this.waitFor(removal, RELEASE_LIMIT_MS)
  }

  /** Lets clicks pass in the document on screen, which gets no guard. */
  async end(): Promise<void> {
    if (this.script) await this.waitFor(this.endInPage(), RELEASE_LIMIT_MS)
  }

  private async install(source: string): Promise<unknown> {
    await this.send('Page.enable')
    const script = { source, worldName: WORLD }
    const answer = await this.send('Page.addScriptToEvaluateOnNewDocument', script)
    return Reflect.get(Object(answer), 'identifier')
  }

  private async remove(identifier: unknown): Promise<void> {
    await this.send('Page.removeScriptToEvaluateOnNewDocument', { identifier })
    await this.endInPage()
  }

  /** Not by a command, which a page that loads wouldn't get. */
  private endInPage(): Promise<unknown> {
    return this.send('Runtime.evaluate', { expression: callScript(endArrival) })
  }

  private async send(method: string, parameters?: object): Promise<unknown> {
    return this.controlled.page.debugger.sendCommand(method, parameters)
  }

  /** A page that is busy answers late, and what was sent still comes about. */
  private async waitFor(work: Promise<unknown>, limitMs: number): Promise<void> {
    await within(limitMs, this.controlled.closed, work).catch(() => {})
  }
}
