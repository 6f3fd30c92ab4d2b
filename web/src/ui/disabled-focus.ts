/**
 * A control that is disabled while its work runs loses the focus, and the next Tab would start from
 * the top of the page. It gets the focus back once it is enabled, unless the user went elsewhere.
 */
export function returnFocusToEnabledControls(): void {
  let focused: Element | undefined
  let waiting: HTMLElement | undefined

  document.addEventListener('focusin', ({ target }) => {
    focused = target instanceof Element ? target : undefined
  })
  document.addEventListener('pointerdown', () => (focused = undefined), true)

  new MutationObserver(() => {
    if (focused instanceof HTMLElement && focused.matches(':disabled')) {
      waiting = focused
    } else if (waiting && !waiting.matches(':disabled')) {
      if (waiting === focused && document.activeElement === document.body) waiting.focus()
      waiting = undefined
    }
  }).observe(document, { subtree: true, attributeFilter: ['disabled'] })
}
