/*
 * Builds the request for image descriptions and checks the state that the service reports for it.
 * Both directions share the same id rules, because the request echoed in a reply goes through the
 * builder again. The parser then derives the counts from the id lists, has the paid progress
 * checked against them, and compares status, times and error texts with each other. The first
 * contradiction refuses the whole reply.
 */
import { hasOnlyKeys, isRecord, isText } from '#bridge/shapes.ts'
import { ALBUM_DESCRIPTION_UNIT_COST, readUnitCost } from '../../domain/prices.ts'
import { checkRequestId } from '../../domain/request-id.ts'
import { isSoundOutcome, readPaidProgress, type PaidProgress } from '../paid-progress.ts'
import { ensure, isTime, pick, text, type Test } from '../readers.ts'
import { CONTROL_OR_DELETE } from '../text-rules.ts'

/** Asks for descriptions of album images, written by a model that looks at them. */
export interface AlbumDescriptionRequest {
  ids: string[]
}

/** What became of one request. The images are described one by one, in its order. */
export interface AlbumDescriptionState extends PaidProgress {
  requestId: string
  request: AlbumDescriptionRequest
  completedIds: string[]
  createdAt: string
  completedAt: string
  error: string
  code: string
}

const MAX_IMAGES = 200
const DATA_INVALID = '图片描述数据无效'

export function buildAlbumDescriptionRequest(values: unknown): AlbumDescriptionRequest {
  ensure(isRecord(values), DATA_INVALID)
  // The price that the user agreed to travels beside the request, not in it.
  ensure(hasOnlyKeys(values, ['ids', 'expectedUnitCost']), '图片描述参数无效')
  const { ids } = values
  // The list test accepts an empty list, since a state may have no completed images yet, so a
  // request has to rule it out here.
  ensure(isIdList(ids) && ids.length > 0, `请选择 1～${MAX_IMAGES} 张不重复的图片`)
  // The copy keeps later changes to the caller's list out of the request.
  return { ids: [...ids] }
}

/**
 * An id with outer spaces is refused rather than trimmed, so ids can be compared as they are.
 */
const isImageId: Test<string> = (value): value is string =>
  isText(value, 1, 200) && value.trim() === value && !CONTROL_OR_DELETE.test(value)

/**
 * Duplicates shrink the set: two times "i1" gives size 1 against length 2.
 */
const isIdList: Test<string[]> = (value): value is string[] =>
  Array.isArray(value) &&
  value.length <= MAX_IMAGES &&
  value.every(isImageId) &&
  new Set(value).size === value.length

const TEXTS = { createdAt: text(), completedAt: text(), error: text(), code: text() }

export function parseAlbumDescriptionState(reply: unknown): AlbumDescriptionState {
  ensure(isRecord(reply), DATA_INVALID)
  const request = buildAlbumDescriptionRequest(reply.request)
  const { completedIds } = reply
  // The completed ids must be the start of the requested ones. For i1, i2, i3 the list i1, i2
  // passes and i2, i3 fails; a longer list fails too, as it meets undefined.
  ensure(
    isIdList(completedIds) && completedIds.every((id, index) => id === request.ids[index]),
    '图片描述进度无效',
  )
  const completed = completedIds.length
  const total = request.ids.length
  const unitCost = readUnitCost(reply.unitCost, ALBUM_DESCRIPTION_UNIT_COST)
  const progress = readPaidProgress(reply, { completed, total, unitCost }, '图片描述进度无效')
  const { status } = progress
  const isDone = completed === total
  // Success and completeness must go together, so a full list under "partial" is refused just like
  // "succeeded" with an image left.
  ensure(isSoundOutcome(progress) && (status === 'succeeded') === isDone, '图片描述状态无效')
  const texts = pick(reply, TEXTS, '图片描述状态无效')
  const { createdAt, completedAt, error, code } = texts
  const hasEnded = status !== 'pending'
  // A pending request must have an empty end time, any other status a real one.
  ensure(
    isTime(createdAt) && (hasEnded ? isTime(completedAt) : completedAt === ''),
    '图片描述时间无效',
  )
  const wentWrong = status === 'failed' || status === 'partial'
  // Error and code are both filled after a failed or partial request and both empty otherwise.
  ensure((error !== '') === wentWrong && (code !== '') === wentWrong, '图片描述错误状态无效')
  return {
    requestId: checkRequestId(reply.requestId),
    request,
    ...progress,
    completedIds: [...completedIds],
    ...texts,
  }
}
