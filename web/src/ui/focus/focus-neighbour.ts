/** Moves the focus to the next or the previous of some items, and round from the last to the first. */
export function focusNeighbour(items: Iterable<HTMLElement>, step: 1 | -1): void {
  const all = [...items]
  const current = all.findIndex((item) => item === document.activeElement)
  const next = current < 0 && step < 0 ? -1 : (current + step) % all.length
  all.at(next)?.focus()
}
