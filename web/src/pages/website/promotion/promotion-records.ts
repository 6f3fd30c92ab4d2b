import { oneOf } from '#bridge/shapes.ts'
import { asObject, optional, text } from '../../../contracts/readers.ts'
import { currentOwner } from '../../../session/owner.ts'
import { readTabRecord, writeTabRecord } from '../../../session/tab-storage.ts'

/** What this tab keeps of promotion requests whose outcome is open, for the signed-in user. */

export type BaiduScope = 'new' | 'all'

export interface RunningPromotionAction {
  /** The request id. */
  id: string
  key: 'check' | 'baidu' | 'indexnow' | 'readability'
  /** That of the settings when the action was first sent. */
  version: string
  scope?: BaiduScope
}

const isActionKey = oneOf(['check', 'baidu', 'indexnow', 'readability'] as const)
const isScope = optional(oneOf(['new', 'all'] as const))

const actionSlot = () => `vyr-promotion-action:${currentOwner().userId}`
const writeSlot = () => `vyr-promotion-write:${currentOwner().userId}`

export function readStoredPromotionAction(): RunningPromotionAction | undefined {
  return readTabRecord(actionSlot(), (stored) => {
    const { id, key, version, scope } = asObject(stored)
    if (!text()(id) || !text()(version) || !isActionKey(key)) return undefined
    if (key !== 'baidu') return { id, key, version }
    return isScope(scope) ? { id, key, version, scope: scope ?? 'new' } : undefined
  })
}

export function storePromotionAction(action: RunningPromotionAction | undefined): void {
  writeTabRecord(actionSlot(), action)
}

export function readUnconfirmedWrite(): string | null {
  return sessionStorage.getItem(writeSlot())
}

/** Only the request's id is kept: the settings hold the push token. */
export function storeUnconfirmedWrite(requestId: string | undefined): void {
  if (requestId) sessionStorage.setItem(writeSlot(), requestId)
  else sessionStorage.removeItem(writeSlot())
}
