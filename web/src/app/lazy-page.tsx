import { lazy, type ComponentType } from 'react'
import { Button } from '../ui/Button.tsx'
import { Icon } from '../ui/Icon.tsx'

/** A page that is loaded when a route first needs it: the module's export of the given name. */
export function lazyPage<Name extends string, Props>(
  load: () => Promise<Record<Name, ComponentType<Props>>>,
  exportName: Name,
) {
  return lazy(async (): Promise<{ default: ComponentType<Props> }> => {
    try {
      return { default: (await load())[exportName] }
    } catch (error) {
      // Mostly a lost connection, or a console that was replaced on the server while this one was open.
      console.error(error)
      return { default: PageLoadFailure }
    }
  })
}

function PageLoadFailure() {
  return (
    <div className="vyr-empty" role="alert">
      <Icon name="triangle-alert" size={24} />
      <b>页面加载失败</b>
      <p>请检查网络后重新加载</p>
      <Button kind="secondary" onClick={() => location.reload()}>
        重新加载
      </Button>
    </div>
  )
}
