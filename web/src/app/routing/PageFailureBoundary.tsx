import { Component, type ReactNode } from 'react'
import { useLocation } from 'react-router'
import { Button } from '../../ui/controls/Button.tsx'
import { Icon } from '../../ui/Icon.tsx'

/**
 * Keeps a page that can't be loaded or shown from taking the whole window with it: a notice stands in
 * its place until the user goes elsewhere.
 */
export function PageFailureBoundary({ children }: { children: ReactNode }) {
  const { pathname } = useLocation()
  return <Boundary path={pathname}>{children}</Boundary>
}

interface BoundaryProps {
  path: string
  children: ReactNode
}

interface BoundaryState {
  path: string
  failed: boolean
}

class Boundary extends Component<BoundaryProps, BoundaryState> {
  override state: BoundaryState = { path: this.props.path, failed: false }

  static getDerivedStateFromProps({ path }: BoundaryProps, state: BoundaryState) {
    return path === state.path ? null : { path, failed: false }
  }

  static getDerivedStateFromError() {
    return { failed: true }
  }

  override render() {
    return this.state.failed ? <PageFailure /> : this.props.children
  }
}

function PageFailure() {
  return (
    <div className="vyr-empty" role="alert">
      <Icon name="triangle-alert" size={24} />
      <b>页面加载失败</b>
      <p>请重新加载；如果再次出现，请检查网络</p>
      <Button kind="secondary" onClick={() => location.reload()}>
        重新加载
      </Button>
    </div>
  )
}
