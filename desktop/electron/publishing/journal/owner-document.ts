import { isPublishId } from '#bridge/identifiers.ts'
import { sha256 } from '../../core/digest.ts'
import type { PublishingContext } from '../publishing-context.ts'
import { publishFail } from '../publishing-error.ts'
import type { JournalStamp } from './journal-record.ts'

/** The one record that a store keeps of an owner, in a journal of its own. */
export interface OwnerDocument extends JournalStamp {
  deviceId: string
  data: unknown
}

/** Stands in the place of a task's id. */
export const DOCUMENT_NAME = 'state'

/** Stands in the place of the owner's id: the same id at another service is somebody else. */
export function documentKey({ apiBase, ownerId }: PublishingContext, refusal: string): string {
  if (!isPublishId(ownerId) || !apiBase) publishFail('INVALID_REQUEST', refusal)
  return sha256(JSON.stringify([apiBase, ownerId]))
}
