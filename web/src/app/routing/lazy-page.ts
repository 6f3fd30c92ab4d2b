import { createElement, lazy, useState, type ComponentType } from 'react'

/**
 * A page that is loaded when a route first needs it: the module's export of the given name. After
 * `preload` it shows without a placeholder, which React would leave standing for 300 ms.
 */
export function lazyPage<Name extends string, Props extends object>(
  load: () => Promise<Record<Name, ComponentType<Props>>>,
  exportName: Name,
) {
  let loaded: ComponentType<Props> | undefined
  const loading: ComponentType<Props> = lazy<ComponentType<Props>>(async () => ({
    default: (await load())[exportName],
  }))

  function Page(props: Props) {
    // Another component in its place would mount the page afresh.
    const [shown] = useState(() => loaded ?? loading)
    return createElement(shown, props)
  }

  /** Never fails: a page that can't be loaded says so when it is opened. */
  Page.preload = async (): Promise<void> => {
    loaded = (await load().catch(() => undefined))?.[exportName]
  }
  return Page
}
