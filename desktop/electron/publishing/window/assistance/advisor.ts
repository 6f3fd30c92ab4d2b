import { clickHitPoint } from '../../../accounts/binding/login-assistance.ts'
import { emulateFocus, takesInput } from '../../../accounts/outside-windows/page-input.ts'
import type {
  AiAssistConsultation,
  AiAssistSession,
  ConsultOptions,
} from '../../../assist/ai-assist-executor.ts'
import { membersOf } from '../../../core/foreign-data.ts'
import { callIsolated } from '../../../core/isolated-world.ts'
import { sleep } from '../../../core/timers.ts'
import type { RuntimeContext } from '../../adapter-contract.ts'
import type { CommandAnswer, CommandRunner } from '../commands/command-runner.ts'
import type { ControlledWindow } from '../host/controlled-window.ts'
import type { NativeInput } from '../input/native-input.ts'
import { throwForAiHardWall } from './hard-walls.ts'
import type { PageActionName } from './page-action-names.ts'
import assistedAction from './page/assisted-actions.page.ts?page'

const ACTION_LIMIT_MS = 5000
const OVERLAY_REACTION_MS = 350

export interface AssistedWindow {
  controlled: ControlledWindow
  context: RuntimeContext
  /** Runs a command without the gates, and without asking the assistance again. */
  runner: CommandRunner
  nativeInput: NativeInput
}

/** The publishing window, or a popup of its page. */
type Shown = Electron.BrowserWindow

export type Question = Omit<ConsultOptions, 'stage' | 'pageHandle'>

/** A decision to act on a node. */
export interface NamedNode extends AiAssistConsultation {
  nodeId: number
}

/** Asks the service about one window, and holds the fixed means by which its advice is followed. */
export class Advisor {
  readonly window: AssistedWindow
  readonly session: AiAssistSession
  private personPublishes = false
  private hasSubmitted = false

  constructor(window: AssistedWindow, session: AiAssistSession) {
    this.window = window
    this.session = session
  }

  /**
   * False while a person works on the draft, and for good once they have the permission to publish or a
   * publish click has passed. A dialog is then theirs, or the platform's word on the post, and whatever is
   * clicked in it can't be taken back.
   */
  get mayAct(): boolean {
    const { runner, context } = this.window
    if (context.automatic !== true && runner.guard?.input.allowConfirm === true) {
      this.personPublishes = true
    }
    return !this.personPublishes && !this.hasSubmitted && context.isPersonAtDraft?.() !== true
  }

  /** Hears every answer of a command. */
  hear(name: string, { nonce }: CommandAnswer): void {
    if (name === 'intent' && nonce && nonce === this.window.runner.guard?.input.nonce) {
      this.hasSubmitted = true
    }
  }

  /** The answer as it is, a hard wall included. */
  async consult(
    stage: string,
    question: Question = {},
    shown: Shown = this.window.controlled.window,
  ) {
    const { controlled, context } = this.window
    if (shown.isDestroyed()) return undefined
    const consultation = await this.session.consult({
      stage,
      pageHandle: shown.webContents,
      expectedTitle: context.title,
      ...question,
      signal: AbortSignal.any([controlled.stopped, question.signal ?? controlled.stopped]),
    })
    controlled.assertLive()
    return consultation
  }

  /** Undefined unless the service says to act on a node. Fails at a hard wall. */
  async askForNode(stage: string, question?: Question, shown?: Shown) {
    if (!this.mayAct) return undefined
    return this.namedBy(await this.consult(stage, question, shown))
  }

  namedBy(consultation: AiAssistConsultation | undefined): NamedNode | undefined {
    if (!consultation) return undefined
    if (this.mayAct) throwForAiHardWall(this.window.controlled, consultation.decision)
    const { verdict, nodeId } = consultation.decision
    return verdict === 'act' && nodeId ? { ...consultation, nodeId } : undefined
  }

  /** An action that fails, is late or finds nothing answers an empty record. */
  async inPage(
    name: PageActionName,
    input: object = {},
    shown: Shown = this.window.controlled.window,
  ): Promise<CommandAnswer> {
    const { controlled } = this.window
    controlled.assertLive()
    if (!showsSecurePage(shown)) return {}
    const call = { name, input, deadline: Date.now() + ACTION_LIMIT_MS }
    const bounds = { limitMs: ACTION_LIMIT_MS, signal: controlled.stopped }
    const answer = await callIsolated(shown.webContents, assistedAction, call, bounds)
    controlled.assertLive()
    return membersOf(answer)
  }

  /** One native click on a numbered node or a bound field; false when it can't be hit. */
  async click(node: number | 'title' | 'body', shown: Shown = this.window.controlled.window) {
    if (!this.mayAct || !(await this.focus(shown))) return false
    const hitPoint = await this.inPage('aim', { node }, shown)
    return !shown.isDestroyed() && clickHitPoint(shown, hitPoint)
  }

  /** Where something covers the node, that is removed and the service asked once more. */
  async clickPastOverlay(stage: string, { nodeId }: NamedNode, question: Question = {}) {
    if (await this.click(nodeId)) return true
    if (!(await this.dismissOverlay(question.signal))) return false
    const again = await this.askForNode(stage, question)
    return again !== undefined && this.click(again.nodeId)
  }

  /** True when a click was sent to close a popup window or a dialog of the page. */
  async dismissOverlay(signal?: AbortSignal): Promise<boolean> {
    const { controlled } = this.window
    controlled.assertLive()
    if (!this.mayAct) return false
    const own = controlled.window
    const popups = own
      .getChildWindows()
      .filter((popup) => showsSecurePage(popup) && popup.isVisible())
    for (const shown of [...popups, own]) {
      const closer = await this.askForNode('dismiss-modal', { signal }, shown)
      if (!closer || !(await this.click(closer.nodeId, shown))) continue
      await this.pause(OVERLAY_REACTION_MS)
      const healedCommand =
        shown === own ? 'dismiss-obscuring-overlay' : 'dismiss-child-popup-window'
      closer.reportImmediateVerifiedSuccess({ healedCommand })
      return true
    }
    return false
  }

  /** Ends early, and without failing, when the window stops. */
  async pause(durationMs: number): Promise<void> {
    await sleep(durationMs, this.window.controlled.stopped).catch(() => {})
  }

  private async focus(shown: Shown): Promise<boolean> {
    const { controlled, nativeInput } = this.window
    if (shown === controlled.window) return nativeInput.prepare()
    await nativeInput.admit()
    if (shown.isDestroyed()) return false
    const page = shown.webContents
    await emulateFocus(page).catch(() => {})
    return takesInput(page)
  }
}

function showsSecurePage(window: Shown): boolean {
  return !window.isDestroyed() && window.webContents.getURL().startsWith('https://')
}
