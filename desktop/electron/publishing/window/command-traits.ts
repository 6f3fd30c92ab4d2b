import { isRecord } from '#bridge/shapes.ts'

/**
 * What the host must know of a page command before it sends it. Each platform says it beside the types
 * of its commands; no pack can change it.
 */
export interface CommandTraits {
  /**
   * What it does to the page: it only looks, it writes or clicks, or it looks where its input has
   * `write: false`. Only a writing command needs the host's one input slot, and while a person has the
   * page, none is sent.
   */
  effect: 'look' | 'write' | 'look-unless-write'
  /** It runs whatever the page shows: it reads what was submitted, or opens and closes the guard. */
  onAnyPage?: true
  /** It only tells our own guard what to let pass, which needs no turn. Clicks take theirs. */
  guards?: true
  /** Its answer says nothing of a dialog in the way. */
  unwatched?: true
  /** It works in a dialog of its own, which is not in the way. */
  ownDialog?: true
  /** It may click an upload entry, for which the browser wants a gesture. */
  opensPicker?: true
  /** An adapter that sends it is still on its way to the editor. */
  approach?: true
}

export type CommandTable<Commands> = { readonly [Name in keyof Commands & string]: CommandTraits }
export type AnyCommandTable = Readonly<Record<string, CommandTraits>>

export const LOOKS: CommandTraits = { effect: 'look' }
export const WRITES: CommandTraits = { effect: 'write' }
export const LOOKS_UNLESS_TOLD: CommandTraits = { effect: 'look-unless-write' }
/** For questions about a submission. */
export const LOOKS_AT_RESULT: CommandTraits = { effect: 'look', onAnyPage: true, unwatched: true }
export const GUARDS: CommandTraits = {
  effect: 'write',
  onAnyPage: true,
  guards: true,
  unwatched: true,
}
/** In an upload dialog: finds out how far it is, or goes on in it. */
export const LOOKS_AT_UPLOAD: CommandTraits = { effect: 'look', ownDialog: true }
export const UPLOADS: CommandTraits = { effect: 'write', ownDialog: true }
export const OPENS_PICKER: CommandTraits = { effect: 'write', ownDialog: true, opensPicker: true }
export const APPROACHES: CommandTraits = { effect: 'write', approach: true }

/** A command of which nothing is said may do anything. */
export function traitsOf(table: AnyCommandTable, name: string): CommandTraits {
  return (Object.hasOwn(table, name) && table[name]) || WRITES
}

export function onlyLooks({ effect }: CommandTraits, input: unknown): boolean {
  return (
    effect === 'look' ||
    (effect === 'look-unless-write' && isRecord(input) && input.write === false)
  )
}
