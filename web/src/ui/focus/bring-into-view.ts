/** As an element's `ref`: the button that made it appear may be a long way off. */
export function bringIntoView(element: HTMLElement | null): void {
  element?.scrollIntoView({ block: 'nearest' })
}
