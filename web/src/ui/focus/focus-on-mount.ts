/** As an element's `ref`: whoever opened this view came to type here. */
export function focusOnMount(element: HTMLElement | null): void {
  element?.focus()
}
