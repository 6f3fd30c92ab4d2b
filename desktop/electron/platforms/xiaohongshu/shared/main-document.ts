import { isRecord, isText } from '#bridge/shapes.ts'
import { parseSecureAddress } from '../../../core/outside-address.ts'
import type { ProtocolRecord } from '../../kit/debugger-tap.ts'
import { CREATOR_ORIGIN } from '../xiaohongshu-addresses.ts'

const MAX_ADDRESS_LENGTH = 8192

/** One document of one frame, as the browser's protocol names it. */
export interface BoundDocument {
  frameId: string
  loaderId: string
  href: string
}

export function isProtocolId(value: unknown): value is string {
  return isText(value, 1, 256)
}

/** The top document in an answer to `Page.getFrameTree`. */
export function findMainDocument({ frameTree }: ProtocolRecord): BoundDocument | undefined {
  const frame = isRecord(frameTree) ? frameTree.frame : undefined
  if (!isRecord(frame) || frame.parentId) return undefined
  const { id: frameId, loaderId, url: href } = frame
  if (!isProtocolId(frameId) || !isProtocolId(loaderId) || typeof href !== 'string')
    return undefined
  return { frameId, loaderId, href }
}

export function isSameDocument(one: BoundDocument, other: BoundDocument | undefined): boolean {
  return (
    one.frameId === other?.frameId && one.loaderId === other.loaderId && one.href === other.href
  )
}

export function isCreatorPage({ href }: BoundDocument): boolean {
  return href.length <= MAX_ADDRESS_LENGTH && parseSecureAddress(href)?.origin === CREATOR_ORIGIN
}
