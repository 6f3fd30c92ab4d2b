import type { Citation, Reference } from '../page-contract.ts'

/** One for each address, and for each kind where they have one: in its first place, as it was last. */
export function distinctLinks<Link extends Citation & Partial<Reference>>(
  links: readonly Link[],
): Link[] {
  return [...new Map(links.map((link) => [`${link.kind}:${link.url}`, link])).values()]
}

export function asReferences(links: readonly Citation[], kind: Reference['kind']): Reference[] {
  return links.map((link) => ({ ...link, kind }))
}
