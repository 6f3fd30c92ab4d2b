import { asText, lenient } from '../../../contracts/lenient.ts'
import { asObject, matches, numberOr, pick, readId } from '../../../contracts/readers.ts'
import { checkRequestId } from '../../../domain/request-id.ts'
import { currentOwner } from '../../../session/owner.ts'
import { readTabRecord, writeTabRecord } from '../../../session/tab-storage.ts'
import { runningRequestId } from '../shell/use-request-watch.ts'

export const readProfile = lenient({
  content: asText,
  version: (value: unknown) => readId(value) || '0',
  cost: (value: unknown) => numberOr(Number(value ?? 1), 1),
  generation: runningRequestId,
})

/** The paid request whose outcome is open, with the version that it replaces. */
export interface PendingProfileRequest {
  requestId: string
  version: string
}

const profileRequestKey = () => `vyr-website-profile-request:${currentOwner().userId}`

export function readPendingProfileRequest(): PendingProfileRequest | undefined {
  return readTabRecord(profileRequestKey(), (stored) => ({
    requestId: checkRequestId(asObject(stored).requestId),
    ...pick(stored, { version: matches(/^(?:0|[1-9]\d*)$/u) }, '简介版本无效'),
  }))
}

export function writePendingProfileRequest(request: PendingProfileRequest | undefined): void {
  writeTabRecord(profileRequestKey(), request)
}

export function profileSuccessMessage(reply: unknown, generated: boolean): string {
  const { pendingPublication, synchronized } = asObject(reply)
  const done = `企业简介${generated ? 'AI生成' : '保存'}成功，`
  if (pendingPublication === true) return `${done}已加入官网预览，发布后生效`
  return done + (synchronized === true ? '官网已同步更新' : '预览并发布后即可公开展示')
}
