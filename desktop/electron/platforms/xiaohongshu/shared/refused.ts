/** Ends a long check at its first failing rule. The check's entry turns it into an answer. */
export class Refused extends Error {
  readonly reason: string

  constructor(reason: string) {
    super(reason)
    this.reason = reason
  }
}

export function refuse(reason: string): never {
  throw new Refused(reason)
}

export function must(holds: unknown, reason: string): asserts holds {
  if (!holds) refuse(reason)
}

/** Only a refusal's own word is passed on: any other error may hold the page's text. */
export function reasonOf(error: unknown, otherwise: string): string {
  return error instanceof Refused ? error.reason : otherwise
}

/** The one item of a list. */
export function mustBeOne<Item>(items: readonly Item[], none: string, several = none): Item {
  const [item] = items
  must(item !== undefined, none)
  must(items.length === 1, several)
  return item
}
