import { refusal } from '../../../kit/page/page-basics.ts'
import { grant } from '../../shared/page/grant.ts'
import { latch } from '../../shared/page/latch.ts'
import { enabled, shown } from '../../shared/page/shown.ts'
import { must, Refused } from '../../shared/refused.ts'
import { SETTLING_REASONS, type ControlsInput, type ControlsState } from '../final-form-contract.ts'
import { requireScene, readControls, type Scene } from './controls-scene.ts'
import { FORM, pinDocument, type TitleField } from './form-parts.ts'

/**
 * Ties the controls to one note's fields and to one form. It only ever scrolls: clicks and typing are
 * the host's.
 */
export class ControlsBinding {
  private readonly expected: ControlsInput
  private readonly isSameDocument = pinDocument()
  private readonly broken = latch()
  /** Only in a form that comes after the binding can we know that no person wrote the title. */
  private isTitleUntouched = document.querySelector(FORM.root) === null
  private scene: Scene | undefined

  constructor(expected: ControlsInput) {
    this.expected = expected
    const noteEdit = ({ target }: Event) => {
      const isTitle = target instanceof Element && target.matches(`${FORM.root} ${FORM.title}`)
      if (isTitle) this.isTitleUntouched = false
    }
    document.addEventListener('beforeinput', noteEdit, true)
    document.addEventListener('input', noteEdit, true)
  }

  handle(command: string, input: ControlsInput): object {
    try {
      must(this.repeatsFields(input), 'binding-mismatch')
      if (this.broken.reason) return refusal(this.broken.reason)
      must(this.isSameDocument(), 'document-changed')
      if (command === 'final-controls-state') return this.observe().state
      return this.locate(command.replace(/-target$/u, ''))
    } catch (error) {
      if (!(error instanceof Refused)) throw error
      const { reason } = error
      return SETTLING_REASONS.includes(reason) ? refusal(reason) : this.broken.fail(reason)
    }
  }

  private repeatsFields(input: ControlsInput): boolean {
    const bound = { topics: [], ...this.expected }
    return (['bindingId', 'title', 'caption', 'topics'] as const).every(
      (key) =>
        input[key] === undefined || JSON.stringify(input[key]) === JSON.stringify(bound[key]),
    )
  }

  private observe() {
    const scene = (this.scene = requireScene(this.scene))
    return { ...scene, ...readControls(scene, this.expected, this.isTitleUntouched) }
  }

  private locate(action: string): object {
    const answer = grant(() => this.resolve(action), { action, box: 'whole', isUsable })
    must(!('reason' in answer) || answer.reason !== 'control-changed', 'control-changed')
    return answer
  }

  /** A field that holds anything but the platform's suggestion is never offered for writing. */
  private resolve(action: string): Element | ControlsState {
    const { state, expandButton, title, editor } = this.observe()
    const withheld = (reason: string) => ({ ...state, ready: false, reason })
    if (action === 'final-gallery-expand') return expandButton ?? withheld('already-set')
    if (action === 'final-title') {
      if (state.titleMatches) return withheld('already-set')
      return state.titleEmpty || state.titleReplaceable ? title : withheld('title-conflict')
    }
    if (!state.captionConfigured) return withheld('caption-unconfigured')
    if (state.captionMatches) return withheld('already-set')
    return state.captionEmpty ? editor : withheld('caption-conflict')
  }
}

function isUsable(control: Element): boolean {
  return shown(control) && enabled(control) && !(control as TitleField).readOnly
}
