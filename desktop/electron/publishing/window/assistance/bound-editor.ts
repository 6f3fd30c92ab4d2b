import { insertText } from '../../../accounts/outside-windows/page-input.ts'
import type { CommandAnswer } from '../commands/command-runner.ts'
import type { Advisor, NamedNode } from './advisor.ts'

/** The token of a guard that only the host knows of. */
export const BOUND_GUARD = 'ai-bound'

const CARET_MS = 80

/** Stands in for a platform's editor commands, on the two fields that the service has named. */
export class BoundEditor {
  isBound = false

  private readonly advisor: Advisor

  constructor(advisor: Advisor) {
    this.advisor = advisor
  }

  /** Has the service name the two fields, and marks them in the page. */
  async locate({ title }: CommandAnswer = {}): Promise<NamedNode | undefined> {
    const { advisor } = this
    const question = typeof title === 'string' && title ? { expectedTitle: title } : {}
    const named = await advisor.askForNode('locate-editor', question)
    if (named?.decision.action !== 'fill-editor-pair') return undefined
    const pair = { titleIdx: named.nodeId, bodyIdx: named.decision.secondaryNodeId }
    return (await advisor.inPage('bind', pair)).bound === true ? named : undefined
  }

  /** Undefined when the marked fields are gone. */
  async inspect(): Promise<CommandAnswer | undefined> {
    const { definition, address } = this.advisor.window.controlled
    const { ready, empty } = await this.advisor.inPage('inspect')
    this.isBound = ready === true
    if (!this.isBound) return undefined
    return { ready, empty, ...definition.assisted?.inspection?.(address) }
  }

  async save(answer: CommandAnswer): Promise<CommandAnswer | undefined> {
    if (!this.isBound || answer.clicked === true) return undefined
    const saved = await this.advisor.inPage('save')
    return saved.clicked === true ? saved : undefined
  }

  async clear(answer: CommandAnswer): Promise<CommandAnswer | undefined> {
    if (!this.isBound || answer.cleared === true) return undefined
    const cleared = await this.advisor.inPage('clear')
    return cleared.cleared === true ? cleared : undefined
  }

  async fill(input: CommandAnswer, answer: CommandAnswer): Promise<CommandAnswer | undefined> {
    const { advisor } = this
    if (answer.filled === true || answer.reason === 'not-empty') return undefined
    // The platform refuses to write over a draft, and not every platform says that this is why.
    const { ready, empty, formReady } = await advisor.window.runner.run('inspect')
    // A page may be ready by its upload entry alone, and not empty by the run's own files.
    if (ready === true && formReady !== false && empty !== true) return undefined

    const located = this.isBound ? undefined : await this.locate(input)
    if (!this.isBound && !located) return undefined
    const { title, html, text, markdown, caption } = input
    const filled = await advisor.inPage('fill', { title, html, text, markdown, caption })
    if (filled.filled !== true) return undefined
    this.isBound = true
    await this.typeWhatIsMissing(input)
    located?.recordPendingGraduation({ healedCommand: 'fill' })
    return filled
  }

  async checkFill(input: CommandAnswer, answer: CommandAnswer): Promise<CommandAnswer | undefined> {
    if (!this.isBound || answer.filled === true) return undefined
    const check = await this.advisor.inPage('check', input)
    if (check.ready !== true) return undefined
    const { titleMatches } = check
    const textMatches = check.textWithoutMarkersMatches === true || check.textMatches === true
    return { filled: titleMatches === true && textMatches, titleMatches, textMatches }
  }

  async check(input: CommandAnswer, answer: CommandAnswer): Promise<CommandAnswer | undefined> {
    const { advisor } = this
    // A platform that finds its editor has the last word on what that holds.
    if (!this.isBound || answer.matches === true || answer.ready === true) return undefined
    let check = await advisor.inPage('check', input)
    // A reload has taken the marks with it.
    if (check.ready !== true && (await this.locate(input))) {
      check = await advisor.inPage('check', input)
    }
    if (check.matches === true) {
      advisor.session.flushVerifiedGraduations({ verifiedBy: 'editor-check' })
    }
    return check.ready === true ? check : undefined
  }

  /** No guard stands in the page then: the host only keeps what it would have been told. */
  async guard(input: CommandAnswer): Promise<CommandAnswer | undefined> {
    const { ready, matches } = await this.advisor.inPage('check', input)
    if (ready !== true || (input.allowConfirm === true && matches !== true)) return undefined
    return this.advisor.window.runner.keepGuard(input, BOUND_GUARD)
  }

  /** Editors such as Slate take nothing but native typing. */
  private async typeWhatIsMissing({ title, html, text, markdown, caption }: CommandAnswer) {
    const check = await this.advisor.inPage('check', { title, text, markdown, caption })
    if (check.titleMatches === false) await this.type('title', title)
    if (check.textWithoutMarkersMatches === false && !html) await this.type('body', caption ?? text)
  }

  private async type(field: 'title' | 'body', text: unknown): Promise<void> {
    const { advisor } = this
    const { controlled } = advisor.window
    if (typeof text !== 'string' || !text || !(await advisor.click(field))) return
    await advisor.pause(CARET_MS)
    controlled.assertLive()
    // The browser never answers once the document has gone. The adapter's check tells what arrived.
    await insertText(controlled.page, text, controlled.stopped).catch(() => controlled.assertLive())
  }
}
