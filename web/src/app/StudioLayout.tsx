import { Outlet } from 'react-router'

/** The frame of the image-text studio, which stands outside the workspace. */
export function StudioShell() {
  return <Outlet />
}
