/** A piece of a line, or what a condition leaves in its place. */
type Fragment = string | false | 0 | null | undefined

/** The parts that are there, with a dot between them. */
export function dotted(...parts: Fragment[]): string {
  return parts.filter(Boolean).join(' · ')
}

/** The parts that are there, with nothing between them. */
export function joined(...parts: Fragment[]): string {
  return parts.filter(Boolean).join('')
}
