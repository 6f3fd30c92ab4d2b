/*
 * Follows the answers of `inspect` and steps in when no usable editor shows. A bound editor or a
 * known upload entry answers at once; otherwise misses are counted, and from the eighth on three
 * remedies are tried in turn: closing a dialog, finding the upload entry, finding the two fields.
 * An upload entry counts for the document it was found in, and later gives the click point for the
 * upload commands.
 */
import type { CommandAnswer } from '../commands/command-runner.ts'
import { traitsOf } from '../command-traits.ts'
import type { ClickPoint } from '../input/click-policy.ts'
import type { Advisor } from './advisor.ts'
import type { UploadEntry } from './assisted-editor.ts'
import type { BoundEditor } from './bound-editor.ts'

/** An editor may take a few polls to render. */
const INSPECT_MISSES = 8
const DIALOG_REACTION_MS = 300

/**
 * Given in place of the answer of `inspect`. `formReady: false` tells `BoundEditor.fill` that the
 * page is ready by its entry alone.
 */
const UPLOAD_ENTRY = {
  ready: true,
  login: false,
  empty: true,
  uploadReady: true,
  formReady: false,
  ambiguous: false,
}

/** Looks for an editor that `inspect` keeps missing: behind a dialog, behind an upload, or changed. */
export class EditorSearch {
  private readonly advisor: Advisor
  private readonly editor: BoundEditor
  private inspectMisses = 0
  /** Of the document in which the upload entry was named. */
  private entryRevision: number | undefined

  constructor(advisor: Advisor, editor: BoundEditor) {
    this.advisor = advisor
    this.editor = editor
  }

  get hasUploadEntry(): boolean {
    return this.entryRevision === this.advisor.window.controlled.document().revision
  }

  hear(name: string, { ready, opened }: CommandAnswer): void {
    const { approach } = traitsOf(this.advisor.window.controlled.definition.commands, name)
    // Coming to a page anew gives its editor the full number of polls again.
    if (approach && (ready === true || opened === true)) this.inspectMisses = 0
  }

  async afterInspect(input: object, answer: CommandAnswer): Promise<CommandAnswer | undefined> {
    const { editor } = this
    // On the form's page, `ready` without `formReady` still counts as a miss.
    const lacksForm = this.isAt('formPath') && !answer.formReady
    if (answer.ready === true && !lacksForm) {
      this.inspectMisses = 0
      return undefined
    }
    // This clears `isBound` when the marks are gone, and the search then goes on below.
    const bound = editor.isBound ? await editor.inspect() : undefined
    if (bound) return bound
    if (this.hasUploadEntry) return UPLOAD_ENTRY

    this.inspectMisses += 1
    // The count isn't reset when nothing is found, so after eight misses each further one searches
    // again.
    if (this.inspectMisses < INSPECT_MISSES) return undefined
    // The dialog comes first, as it may hide what the other two look for. Each is run when the one
    // before it gave nothing.
    const found =
      (await this.lookBehindDialog(input)) ??
      (await this.findUploadEntry()) ??
      (await this.findFields())
    if (found) this.inspectMisses = 0
    return found
  }

  async findUploadPoint(command: string): Promise<ClickPoint | undefined> {
    if (!this.uploadEntry?.commands.includes(command) || !this.hasUploadEntry) return undefined
    // `submit-target`, for example, would become `submit`.
    const action = command.replace(/-target$/u, '')
    const { target } = await this.advisor.inPage('upload-zone')
    const answer = { ready: true, hitTest: true, action, step: action, target }
    return this.advisor.window.nativeInput.pointOf(command, answer)
  }

  private async lookBehindDialog(input: object): Promise<CommandAnswer | undefined> {
    const { advisor } = this
    const closer = await advisor.askForNode('dismiss-modal')
    if (!closer || !(await advisor.click(closer.nodeId))) return undefined
    await advisor.pause(DIALOG_REACTION_MS)
    const repeated = await advisor.window.runner.run('inspect', input)
    // The dialog was closed but the editor is still missing, so the success is left pending and
    // the next remedy gets its turn.
    if (repeated.ready !== true) {
      closer.recordPendingGraduation({ healedCommand: 'inspect-modal' })
      return undefined
    }
    closer.reportImmediateVerifiedSuccess({ healedCommand: 'inspect' })
    return repeated
  }

  private async findUploadEntry(): Promise<CommandAnswer | undefined> {
    const { advisor } = this
    if (!this.isAt('uploadPath')) return undefined
    // Taken before the service is asked: if the page changes meanwhile, the entry isn't held to
    // belong to the new document.
    const { revision } = advisor.window.controlled.document()
    const entry = await advisor.askForNode('locate-upload')
    if (!entry) return undefined
    const { held } = await advisor.inPage('hold-upload-entry', { nodeId: entry.nodeId })
    if (held !== true) return undefined
    this.entryRevision = revision
    entry.recordPendingGraduation({ healedCommand: 'douyin-upload-entry' })
    return UPLOAD_ENTRY
  }

  private async findFields(): Promise<CommandAnswer | undefined> {
    const located = await this.editor.locate()
    // `locate` marks the fields, but it is `inspect` that sets `isBound`, so both must succeed.
    const inspection = located && (await this.editor.inspect())
    if (inspection) located.recordPendingGraduation({ healedCommand: 'locate-editor' })
    return inspection
  }

  private get uploadEntry(): UploadEntry | undefined {
    return this.advisor.window.controlled.definition.assisted?.uploadEntry
  }

  private isAt(page: 'uploadPath' | 'formPath'): boolean {
    const { address } = this.advisor.window.controlled
    const { uploadEntry } = this
    if (!uploadEntry || !URL.canParse(address)) return false
    // The configured path may stand anywhere in the address's path; query and host don't count.
    return new URL(address).pathname.includes(uploadEntry[page])
  }
}
