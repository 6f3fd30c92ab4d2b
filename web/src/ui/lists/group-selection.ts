/**
 * What the check box above a group does: it clears a group that is wholly selected and completes
 * any other, as far as the limit leaves room.
 */
export function toggleGroupSelection(
  selected: readonly string[],
  group: readonly string[],
  limit = Infinity,
): string[] {
  const chosen = new Set(selected)
  const members = new Set(group)
  if (groupSelectionState(selected, group) === 'all') {
    return [...chosen].filter((id) => !members.has(id))
  }
  const missing = [...members].filter((id) => !chosen.has(id))
  return [...chosen, ...missing.slice(0, Math.max(0, limit - chosen.size))]
}

export function groupSelectionState(
  selected: readonly string[],
  group: readonly string[],
): 'none' | 'partial' | 'all' {
  const chosen = new Set(selected)
  const count = group.filter((id) => chosen.has(id)).length
  if (count === 0) return 'none'
  return count === group.length ? 'all' : 'partial'
}

/** The selection without what has been deleted since. */
export function stillListed(
  selected: string[],
  rows: readonly { id: string }[] | undefined,
): string[] {
  if (!rows || selected.length === 0) return selected
  const listed = new Set(rows.map(({ id }) => id))
  return selected.filter((id) => listed.has(id))
}
