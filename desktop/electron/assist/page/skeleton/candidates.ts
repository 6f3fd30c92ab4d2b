import { attributeText } from '../../../page/page-text.ts'
import { SUBMIT_CLICKED, topBoxOf } from '../marked-nodes.ts'
import { PASSWORD_FIELD } from './masks.ts'
import { isVisibleIn, viewportSize } from './view.ts'

const NEVER_LISTED = `html, body, ${PASSWORD_FIELD}, [${SUBMIT_CLICKED}="1"]`

/** Urgent ones come first, and are the last to be cut. */
export type Priority = 'urgent' | 'ordinary'

export interface Candidate {
  element: HTMLElement
  /** For a control that has no words of its own. */
  fallbackLabel: string
  /** What stands on the screen for a title field that shows only once it is clicked. */
  titleDisplay: Element | undefined
  rank: number
}

/** The elements that may become nodes, each once. */
export class Candidates {
  private readonly admitted = new Map<Element, Candidate>()

  get size(): number {
    return this.admitted.size
  }

  has(element: Element | null | undefined): boolean {
    return element ? this.admitted.has(element) : false
  }

  add(element: HTMLElement, priority: Priority, fallbackLabel = ''): void {
    if (this.has(element) || element.matches(NEVER_LISTED)) return
    const isListed = isFileInput(element) || isVisibleIn(element)
    const titleDisplay = isListed ? undefined : findTitleDisplay(element)
    if (!isListed && !titleDisplay) return
    const { y, height } = topBoxOf(titleDisplay ?? element)
    const isInView = y <= viewportSize().height + 80 && y + height >= 0
    const rank = (priority === 'urgent' ? 0 : 2) + (isInView ? 0 : 1)
    this.admitted.set(element, { element, fallbackLabel, titleDisplay, rank })
  }

  ranked(): Candidate[] {
    return [...this.admitted.values()].toSorted((one, other) => one.rank - other.rank)
  }
}

export function isFileInput(element: Element): boolean {
  return element.matches('input[type="file"]')
}

function findTitleDisplay(field: HTMLElement): Element | undefined {
  if (!field.matches(':is(input, textarea):not(:disabled, [readonly])')) return undefined
  if (!/标题|title/iu.test(attributeText(field, ['id', 'class', 'placeholder']))) return undefined
  const { parentElement } = field
  const display = parentElement?.querySelector('[class*="title-display" i]') ?? parentElement
  return display && isVisibleIn(display, 400) ? display : undefined
}
