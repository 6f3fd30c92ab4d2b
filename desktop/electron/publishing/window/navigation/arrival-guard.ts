import { isText } from '#bridge/shapes.ts'
import { within } from '../../../core/time-limit.ts'
import { callScript } from '../commands/command-scripts.ts'
import type { ControlledWindow } from '../host/controlled-window.ts'
import holdArrival from '../page/hold-arrival.page.ts?page'

const ANSWER_LIMIT_MS = 1000
/** The browser makes it for each document, beside the one in which commands run. */
const WORLD = 'vyr-arrival'
const MARK_LENGTH = 100

/**
 * No command reaches a document until its last image has loaded, and by then somebody may have clicked in
 * it. So each that comes after the guarded one holds publish clicks back by itself until its guard stands.
 */
export class ArrivalGuard {
  private readonly controlled: ControlledWindow
  private held: Promise<unknown> | undefined

  constructor(controlled: ControlledWindow) {
    this.controlled = controlled
  }

  /** By its title and text the page knows the draft, wherever the platform shows it again. */
  async hold({ title, text }: Record<string, unknown>): Promise<void> {
    const draft = [title, text]
      .filter((part) => isText(part, 1, Infinity))
      .map((part) => part.slice(0, MARK_LENGTH))
    this.held ??= this.install(callScript(holdArrival, draft)).catch(() => undefined)
    await this.held
  }

  /** Whoever has the window publishes as they please. */
  async release(): Promise<void> {
    const { held } = this
    this.held = undefined
    const identifier = await held
    if (identifier === undefined) return
    await this.send('Page.removeScriptToEvaluateOnNewDocument', { identifier }).catch(() => {})
  }

  private async install(source: string): Promise<unknown> {
    await this.send('Page.enable')
    const script = { source, worldName: WORLD }
    const answer = await this.send('Page.addScriptToEvaluateOnNewDocument', script)
    return Reflect.get(Object(answer), 'identifier')
  }

  private send(method: string, parameters?: object): Promise<unknown> {
    const { page, closed } = this.controlled
    return within(ANSWER_LIMIT_MS, closed, page.debugger.sendCommand(method, parameters))
  }
}
