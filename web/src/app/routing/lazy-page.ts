import { lazy, type ComponentType } from 'react'

/** A page that is loaded when a route first needs it: the module's export of the given name. */
export function lazyPage<Name extends string, Props>(
  load: () => Promise<Record<Name, ComponentType<Props>>>,
  exportName: Name,
) {
  return lazy(async () => ({ default: (await load())[exportName] }))
}
