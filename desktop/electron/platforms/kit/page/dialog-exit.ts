/**
 * A publish click may only bring up the platform's own dialog, and a person may leave that again. Their
 * permission is used up by then, so it must be given anew, but only when nothing can have been sent.
 */
import { controlLabel, controlOf } from './controls.ts'

const EXIT_LABELS = ['取消', '返回', '返回修改', '关闭', '再想想', '暂不发布', '继续编辑', '×', '✕']
const EXIT_WORDS = /close|cancel|关闭|取消/iu

/** How a dialog was left. The page's scripts can't see it, and it is gone with the document. */
interface Exits {
  /** The dialog whose own way out a person has taken, while the dialog was still there. */
  left: Element | undefined
  dialogOf: () => Element | undefined
}

/**
 * Watches how the platform's publish dialog is left. `dialogOf` finds it while it is open. `waysBack` are
 * labels of other controls in it that only lead back to the editor.
 */
export function watchDialogExit(
  name: string,
  dialogOf: () => Element | undefined,
  waysBack: readonly string[] = [],
): void {
  const known = findExits(name)
  if (known) {
    known.dialogOf = dialogOf
    return
  }
  const exits: Exits = { left: undefined, dialogOf }
  Object.assign(globalThis, { [name]: exits })
  const note = (event: Event, isExit: (dialog: Element) => boolean) => {
    const dialog = event.isTrusted ? exits.dialogOf() : undefined
    // Whatever else is pressed in it may have sent the post.
    if (dialog) exits.left = isExit(dialog) ? dialog : undefined
  }
  const labels = [...EXIT_LABELS, ...waysBack]
  document.addEventListener(
    'click',
    (event) => note(event, (dialog) => isExitIn(dialog, event, labels)),
    { capture: true },
  )
  document.addEventListener(
    'keydown',
    (event) => {
      if (event.key === 'Escape') note(event, () => true)
      // Enter and the space bar press whatever has the focus, and are heard of as clicks.
    },
    { capture: true },
  )
}

/** Whether the person's own exit has closed the dialog, and nothing was pressed in it since. */
export function hasLeftDialog(name: string): boolean {
  const exits = findExits(name)
  return exits?.left !== undefined && exits.dialogOf() === undefined
}

/** For whoever has given the permission anew. */
export function forgetDialogExit(name: string): void {
  const exits = findExits(name)
  if (exits) exits.left = undefined
}

function findExits(name: string): Exits | undefined {
  return (globalThis as Record<string, unknown>)[name] as Exits | undefined
}

function isExitIn(dialog: Element, event: Event, labels: readonly string[]): boolean {
  const control =
    controlOf(event, '[class*="close"],[aria-label]') ?? (event.target as Element | null)
  if (!control || !dialog.contains(control) || control === dialog) return false
  const label = controlLabel(control)
  if (label) return labels.includes(label)
  const names = [control.getAttribute('aria-label'), control.getAttribute('title')]
  return EXIT_WORDS.test([...names, control.getAttribute('class')].join(' '))
}
