import { isVisible } from '../../../page/visibility.ts'
import type { MonitorRuntime } from '../../page-contract.ts'
import { closestAny, isEnabled, queryAll, renderedText, twoFrames } from '../chat-page.ts'
import type { Dialect } from '../dialect.ts'

const FOCUS_ATTEMPTS = 12

/** Selects all that the composer holds, so that the host's typing replaces it. */
export async function focusComposer(runtime: MonitorRuntime, dialect: Dialect): Promise<void> {
  if (dialect.focusComposer) return dialect.focusComposer(runtime)
  const composer = firstComposer(runtime)
  composer.focus()
  selectAll(composer)
}

/** Null when the focus lies in no composer. */
export function readComposer(runtime: MonitorRuntime, dialect: Dialect): string | null {
  const own = dialect.readComposer?.(runtime)
  if (own !== undefined) return own
  const composer = focusedComposer(runtime)
  return composer ? composerText(composer) : null
}

/** For composers that are replaced when they get the focus: follows them until one keeps it. */
export async function holdFocus(
  runtime: MonitorRuntime,
  findCurrent: () => HTMLElement | undefined,
  hasFocus: (composer: HTMLElement) => boolean,
): Promise<HTMLElement> {
  let composer = firstComposer(runtime)
  for (let attempt = 0; attempt < FOCUS_ATTEMPTS; attempt += 1) {
    composer.focus()
    await twoFrames()
    const current = findCurrent() ?? failWithoutComposer()
    if (current === composer && hasFocus(composer)) break
    composer = current
  }
  return hasFocus(composer) ? composer : failWithoutComposer()
}

export function focusedComposer({ selectors }: MonitorRuntime): HTMLElement | undefined {
  return closestAny(document.activeElement, selectors.composer)
}

export function isTextField(element: Element): element is HTMLInputElement | HTMLTextAreaElement {
  return element instanceof HTMLInputElement || element instanceof HTMLTextAreaElement
}

export function composerText(composer: HTMLElement): string {
  return isTextField(composer) ? composer.value.trim() : renderedText(composer)
}

export function selectAll(composer: HTMLElement): void {
  if (isTextField(composer)) composer.select()
  else selectContents(composer)
}

export function selectContents(composer: HTMLElement): void {
  getSelection()?.selectAllChildren(composer)
}

export function failWithoutComposer(): never {
  throw new Error('no composer holds the focus')
}

function firstComposer({ selectors }: MonitorRuntime): HTMLElement {
  const usable = queryAll(selectors.composer).find(
    (composer) => isVisible(composer) && isEnabled(composer),
  )
  return usable ?? failWithoutComposer()
}
