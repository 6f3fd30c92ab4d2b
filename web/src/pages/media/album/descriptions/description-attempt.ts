import type { AttemptRules } from '../../../../api/attempt.ts'
import { ConsoleApi } from '../../../../api/index.ts'
import { isRefusedWith } from '../../../../api/replies.ts'
import type { ApiError } from '../../../../api/request.ts'
import { isDefiniteRefusal } from '../../../../api/write-outcome.ts'
import {
  buildAlbumDescriptionRequest,
  type AlbumDescriptionState,
} from '../../../../contracts/media/album-description.ts'
import { asObject, ensure } from '../../../../contracts/readers.ts'
import { isValidPrice } from '../../../../domain/prices.ts'
import { checkRequestId } from '../../../../domain/request-id.ts'
import { currentOwner } from '../../../../session/owner.ts'
import { readTabRecord, writeTabRecord } from '../../../../session/tab-storage.ts'

export interface DescriptionAttempt {
  key: string
  ids: string[]
  /** The price that the user confirmed, at which alone it may be sent again. Old records have none. */
  unitCost?: number
}

/** Refusals that may come with the status of a failure: nothing has been begun, nor will be. */
const REFUSING_CODES = [
  'MODEL_NOT_CONFIGURED',
  'ALBUM_DESCRIPTION_BUSY',
  'ALBUM_DESCRIPTION_PRICE_CHANGED',
]

export function readKeptAttempt(): DescriptionAttempt | undefined {
  return readTabRecord(storageKey(), (stored) => {
    const { key, ids, unitCost } = asObject(stored)
    return {
      key: checkRequestId(key),
      ...buildAlbumDescriptionRequest({ ids }),
      unitCost: isValidPrice(unitCost) ? unitCost : undefined,
    }
  })
}

/** Tells whether the browser did so. */
export function keepAttempt(attempt: DescriptionAttempt | undefined): boolean {
  return writeTabRecord(storageKey(), attempt)
}

export function descriptionRules(
  currentUnitCost: number,
): Omit<AttemptRules<DescriptionAttempt, AlbumDescriptionState>, 'keep'> {
  return {
    send: ({ ids, key, unitCost = currentUnitCost }) =>
      ConsoleApi.albumDescribe(ids, key, unitCost),
    read: ({ key }) => ConsoleApi.albumDescriptionRequest(key),
    isPending: ({ key, ids }, { requestId, request, status }) => {
      const isAnswer = requestId === key && JSON.stringify(request.ids) === JSON.stringify(ids)
      ensure(isAnswer, '返回结果与本次图片任务不一致')
      return status === 'pending'
    },
  }
}

export function isDescriptionRefused(error: ApiError): boolean {
  const isUnsupported = error.status === 501
  return isDefiniteRefusal(error) || isUnsupported || isRefusedWith(error, ...REFUSING_CODES)
}

function storageKey(): string {
  return `vyr-album-description:v1:${currentOwner().userId}`
}
