import { publishFail } from '../../../publishing/publishing-error.ts'
import type { Field, Layout } from '../toutiao-commands.ts'
import { FOCUS_LABELS } from '../toutiao-texts.ts'
import { formatObscuredDiagnostic } from './toutiao-input-diagnostics.ts'
import type { NativeEditor } from './toutiao-native-editor.ts'

const TRIES = 4
const STATE_READS = 8
const ASSISTANT_CLOSING_MS = 180

/** Of a refused `edit-focus`, these say more than that the field is covered. */
const TELLING_REFUSALS = new Set<unknown>([
  'modal-open',
  'field-hidden',
  'field-not-editable',
  'document-unfocused',
])

export type InputPhase = 'clear' | 'fill'

/** Puts the caret into a field by a native click, or fails the run. */
export async function focusField(
  editor: NativeEditor,
  field: Field,
  phase: InputPhase,
): Promise<void> {
  const focus = new FieldFocus(editor, field)
  let obstacle: string | undefined
  for (let attempt = 0; attempt < TRIES; attempt++) {
    if (obstacle)
      await editor.pause(obstacle === 'assistant-open' ? ASSISTANT_CLOSING_MS : undefined)
    obstacle = await focus.attempt()
    if (!obstacle) return
  }
  failFocus(field, phase, obstacle, focus.diagnostic)
}

export function failFocus(
  field: Field,
  inputPhase: InputPhase,
  obstacle: string | undefined,
  diagnostic?: unknown,
): never {
  const reason = FOCUS_LABELS.has(obstacle) ? obstacle : 'editor-missing'
  const labels = [
    inputPhase === 'clear' ? '清空草稿' : '填写内容',
    field === 'body' ? '正文' : '标题',
    FOCUS_LABELS.get(reason),
  ]
  const hits = reason === 'obscured' ? formatObscuredDiagnostic(diagnostic) : ''
  publishFail(
    'TT_EDITOR_FOCUS_FAILED',
    `头条编辑区未获得输入焦点，已停止填写（${labels.join(' / ')}${hits}）`,
    { reason, field, inputPhase },
  )
}

/** The methods answer what stands in the way, and nothing once the field has the focus. */
class FieldFocus {
  /** What covered the field when it was last found covered. */
  diagnostic: unknown

  private readonly editor: NativeEditor
  private readonly field: Field
  private assistantClicked = false

  constructor(editor: NativeEditor, field: Field) {
    this.editor = editor
    this.field = field
  }

  async attempt(): Promise<string | undefined> {
    const { editor, field } = this
    if (!(await editor.takeFocus())) return 'window-unfocused'
    const layout = editor.layout()
    if (await this.meetsAssistant(layout)) return 'assistant-open'

    const offer = await editor.command('edit-target', { field, ...layout })
    if (!editor.hasLayout(layout)) return 'layout-changed'
    if (!offer.ready) {
      if (offer.reason !== 'obscured') return offer.reason ?? 'editor-missing'
      this.diagnostic = offer.diagnostic
      return this.focusWithoutClick(layout)
    }
    if (!offer.hitTest) return 'editor-missing'
    const point = editor.pointOf(offer.target)
    if (!point) return 'outside-window'
    if (!editor.hasFocus()) return 'window-unfocused'
    await editor.click(point)
    return this.awaitFocus('clicked')
  }

  /** Its close control is clicked once only: a second click might land on what lay below it. */
  private async meetsAssistant(layout: Layout): Promise<boolean> {
    const { editor } = this
    const offer = await editor.command('assistant-target')
    if (!offer.open) return false
    const isOffered = offer.ready && offer.hitTest === true && offer.action === 'dismiss-assistant'
    const point = isOffered && editor.pointOf(offer.target)
    if (point && !this.assistantClicked && editor.hasLayout(layout) && editor.hasFocus()) {
      await editor.click(point)
      this.assistantClicked = true
    }
    return true
  }

  /** What covers the field is never clicked; the field is asked to take the focus itself. */
  private async focusWithoutClick({ viewport }: Layout): Promise<string | undefined> {
    const { editor, field } = this
    if (!editor.hasFocus()) return 'window-unfocused'
    const { ready, requested, reason } = await editor.command('edit-focus', { field, viewport })
    if (!editor.hasFocus()) return 'window-unfocused'
    if (ready && requested) return this.awaitFocus('requested')
    return TELLING_REFUSALS.has(reason) ? reason : 'obscured'
  }

  private async awaitFocus(way: 'clicked' | 'requested'): Promise<string | undefined> {
    const { editor, field } = this
    let obstacle = 'obscured'
    for (let read = 0; read < STATE_READS; read++) {
      await editor.pause()
      const state = await editor.command('edit-state', { field })
      if (!editor.hasFocus()) return 'window-unfocused'
      if (!state.ready) return state.reason ?? 'editor-missing'
      const isActive = way === 'clicked' || state.activeField === field
      if (state.documentFocused && state.focused && isActive) return undefined
      if (way === 'clicked') {
        obstacle = state.documentFocused ? 'field-unfocused' : 'document-unfocused'
      } else if (!state.documentFocused) {
        return 'document-unfocused'
      }
    }
    return obstacle
  }
}
