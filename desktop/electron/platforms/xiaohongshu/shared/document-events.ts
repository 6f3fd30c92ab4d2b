/** Ties events of the debugger to the one document that a proof is about. */
import { isRecord } from '#bridge/shapes.ts'
import type { ProtocolRecord } from '../../kit/debugger-tap.ts'
import type { BoundDocument } from './main-document.ts'

/** A change of the history counts too. While no frame is bound yet, any top frame's navigation does. */
export function leavesDocument(
  method: string,
  params: ProtocolRecord,
  bound?: BoundDocument,
): boolean {
  switch (method) {
    case 'Page.frameStartedLoading':
    case 'Page.frameDetached':
    case 'Page.navigatedWithinDocument':
      return bound !== undefined && params.frameId === bound.frameId
    case 'Page.frameNavigated':
    case 'Page.documentOpened':
      if (!isRecord(params.frame)) return false
      return bound ? params.frame.id === bound.frameId : !params.frame.parentId
    default:
      return false
  }
}

export function isFromDocument(params: ProtocolRecord, bound: BoundDocument): boolean {
  return params.frameId === bound.frameId && params.loaderId === bound.loaderId
}

/** Whether a script has sent the request, and not the browser for an element or a navigation. */
export function isScripted(params: ProtocolRecord): boolean {
  return params.type === 'XHR' || params.type === 'Fetch'
}
