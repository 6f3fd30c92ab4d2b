import type { MouseEvent } from 'react'
import { ConsoleApi } from '../../api/index.ts'
import { newRequestId } from '../../domain/request-id.ts'
import { isDesktopMode } from '../../session/runtime-mode.ts'
import { getSessionUser } from '../../session/session-store.ts'

/**
 * Tells the service what a desktop client's user clicked, by the label that the clicked thing
 * carries. Belongs on the workspace's root, in the capture phase, so that no page can miss it.
 */
export function recordOperationClick({ target }: MouseEvent): void {
  if (getSessionUser()?.role !== 'client' || !isDesktopMode()) return
  if (!(target instanceof Element)) return
  const label = target.closest('[data-operation-label]')?.getAttribute('data-operation-label')
  if (!label) return
  ConsoleApi.recordDesktopClick({
    label,
    pathname: location.pathname,
    eventId: newRequestId(),
  }).catch(() => {
    // The log is a help for support; a click must not depend on it.
  })
}
