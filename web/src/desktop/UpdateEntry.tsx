export interface UpdateEntryProps {
  /** Show the icon alone, as the collapsed sidebar does. */
  collapsed?: boolean
}

/** The state of the desktop client's own updates. Only for a console whose host offers them. */
export function UpdateEntry(_props: UpdateEntryProps) {
  return null
}
