import type * as Electron from 'electron'

/** An event as the host's listeners get it: with its details, and a way to prevent what it announces. */
export function createEvent<T extends object = object>(details?: T): Electron.Event<T> {
  let prevented = false
  const event = {
    preventDefault: () => {
      prevented = true
    },
    get defaultPrevented() {
      return prevented
    },
  }
  // Details may hold getters, which must stay ones.
  return Object.defineProperties(event, Object.getOwnPropertyDescriptors(details ?? {})) as never
}
