import { createAiAssistSession } from '../../../assist/ai-assist-executor.ts'
import type { CommandAnswer } from '../commands/command-runner.ts'
import { traitsOf } from '../command-traits.ts'
import type { ClickPoint } from '../input/click-policy.ts'
import type { ResultQuery, ResultState, UploadTrigger } from '../window-contract.ts'
import { Advisor, type AssistedWindow } from './advisor.ts'
import { BoundEditor } from './bound-editor.ts'
import { DeclarationFallback } from './declaration-fallback.ts'
import { EditorSearch } from './editor-search.ts'
import { isAway, isRefusal } from './page-refusals.ts'
import { ResultFallback } from './result-fallback.ts'
import { SubmitFallback } from './submit-fallback.ts'
import { clickUploadTrigger, findImageEntry } from './upload-fallback.ts'

const STALLED_ANSWERS = 6

/** Nothing for a window whose task offers no way to the service. */
export function createWindowAssistance(window: AssistedWindow): WindowAssistance | undefined {
  const { taskId, aiAssistRequest, onAiAssistTelemetry } = window.context
  if (!taskId || !aiAssistRequest) return undefined
  const session = createAiAssistSession({
    channel: 'publishing',
    targetKey: window.controlled.definition.platformKey,
    taskId,
    requestAiAssist: aiAssistRequest,
    onDiagnostic: onAiAssistTelemetry,
  })
  return new WindowAssistance(new Advisor(window, session))
}

/**
 * Steps in where a platform's fixed page functions keep finding nothing. It answers in their shape, so
 * that no adapter needs to know of it.
 */
export class WindowAssistance {
  private readonly advisor: Advisor
  private readonly editor: BoundEditor
  private readonly search: EditorSearch
  private readonly declaration: DeclarationFallback
  private readonly submit: SubmitFallback
  private readonly results: ResultFallback
  private stalledAnswers = 0

  constructor(advisor: Advisor) {
    const editor = new BoundEditor(advisor)
    this.advisor = advisor
    this.editor = editor
    this.search = new EditorSearch(advisor, editor)
    this.declaration = new DeclarationFallback(advisor, editor)
    this.submit = new SubmitFallback({ advisor, editor, declaration: this.declaration })
    this.results = new ResultFallback(advisor)
  }

  /** It has found the editor that the `inspect` command misses. */
  get hasBoundEditor(): boolean {
    return this.editor.isBound
  }

  /** Hears every answer of a command; may give another in its place. */
  async afterCommand(name: string, input: object, answer: CommandAnswer) {
    this.search.hear(name, answer)
    this.advisor.hear(name, answer)
    if (name === 'public' && answer.matches === true) {
      this.advisor.session.flushVerifiedGraduations({ verifiedBy: 'public-article' })
    }
    const replacement = await this.replace(name, { ...input }, answer)
    return replacement ?? this.repeatIfStalled(name, input, answer)
  }

  /** The command's answer names no point that may be clicked. The window has the focus. */
  async findClickPoint(
    name: string,
    input: object,
    answer: CommandAnswer,
  ): Promise<ClickPoint | undefined> {
    const { runner, nativeInput } = this.advisor.window
    const isSubmit = name === 'submit-target'
    // First, or the dialog that holds the named control would be taken for an overlay.
    const permitted = isSubmit && (await this.submit.permitClick({ ...input }))
    if (permitted) return permitted
    if (!isRefusal(answer) && (await this.advisor.dismissOverlay())) {
      const point = nativeInput.pointOf(name, await runner.run(name, input))
      if (point) return point
      if (isSubmit) return this.submit.permitClick({ ...input })
    }
    return this.search.findUploadPoint(name)
  }

  async afterClick(point: ClickPoint): Promise<void> {
    if (point.action === 'submit') await this.submit.afterClick(point)
  }

  /** Hears every result that was read; may give another in its place. */
  afterResultRead(query: ResultQuery, state: ResultState): Promise<ResultState | undefined> {
    return this.results.afterRead(query, state)
  }

  dismissModal(): Promise<boolean> {
    return this.advisor.dismissOverlay()
  }

  clickUploadTrigger(): Promise<UploadTrigger> {
    return clickUploadTrigger(this.advisor)
  }

  private async replace(name: string, input: CommandAnswer, answer: CommandAnswer) {
    const { advisor, editor, search, declaration, submit } = this
    // The click that it proves may be the very reason why the page is loading.
    if (name === 'intent') return submit.afterIntent(input, answer)
    if (isAway(answer)) return undefined
    switch (name) {
      case 'inspect':
        return search.afterInspect(input, answer)
      case 'save-draft':
        return editor.save(answer)
      case 'clear':
        return editor.clear(answer)
      case 'fill':
        return editor.fill(input, answer)
      case 'fill-check':
        return editor.checkFill(input, answer)
      case 'check':
        return editor.check(input, answer)
      case 'guard':
        return answer.installed === true ? undefined : this.guard(input)
      case 'image':
        return findImageEntry(advisor, input, answer)
      case 'ai':
        return declaration.afterCommand(input, answer)
      case 'submit-target':
        return submit.afterTarget(input, answer)
      default:
        return undefined
    }
  }

  private async guard(input: CommandAnswer): Promise<CommandAnswer | undefined> {
    if (this.editor.isBound) return this.editor.guard(input)
    if (!this.search.hasUploadEntry) return undefined
    return this.advisor.window.runner.keepGuard(input, 'ai-douyin-upload')
  }

  private async repeatIfStalled(name: string, input: object, answer: CommandAnswer) {
    const { advisor } = this
    const { unwatched, ownDialog } = traitsOf(advisor.window.controlled.definition.commands, name)
    if (unwatched || !advisor.mayAct) return undefined
    this.stalledAnswers = !ownDialog && isStalled(name, answer) ? this.stalledAnswers + 1 : 0
    if (this.stalledAnswers < STALLED_ANSWERS) return undefined
    this.stalledAnswers = 0
    if (!(await advisor.dismissOverlay())) return undefined
    const repeated = await advisor.window.runner.run(name, input)
    if (name !== 'submit-target' || repeated.ready !== true) return repeated
    return (await this.submit.afterTarget({ ...input }, repeated)) ?? repeated
  }
}

/** Whether a dialog could be the reason for this answer. */
function isStalled(name: string, answer: CommandAnswer): boolean {
  // A refusal may be waiting for a dialog of a person's.
  if (isAway(answer) || isRefusal(answer)) return false
  if (name === 'check' && answer.matches === false) return true
  const isSheetBlank = answer.sheetOpen === true && answer.cardCount === 0 && !answer.noResult
  return answer.ready === false || (name === 'music-state' && isSheetBlank)
}
