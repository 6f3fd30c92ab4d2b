import { runAttempt } from '../../../api/attempt.ts'
import { ConsoleApi } from '../../../api/index.ts'
import { isDefiniteRefusal } from '../../../api/write-outcome.ts'
import {
  blockedQualificationWarnings,
  type PlatformAccountRecord,
} from '../../../contracts/media/platform-account.ts'
import type { MaterialPreflightReply } from '../../../contracts/preflight/preflight.ts'
import { parsePublishTasks } from '../../../contracts/publishing/publishing-task.ts'
import { asObject, ensure, numberOr } from '../../../contracts/readers.ts'
import { newRequestId } from '../../../domain/request-id.ts'
import { taskQualificationSummary } from '../../../features/platform-accounts/qualification.ts'
import type { Step } from '../../../session/session-scope.ts'
import type { CreationMode } from './creation-form.ts'
import type { CreateBody, PendingCreateRequest } from './pending-request.ts'

/** The two phases of a creation: a check that makes nothing, and a request that is made once. */

export async function checkCreation(
  mode: CreationMode,
  body: CreateBody,
): Promise<MaterialPreflightReply> {
  const reply = await ConsoleApi.publishingMaterialPreflight({ ...body, mode })
  ensure(
    reply.imageCheck?.policy === body.imagePolicy,
    '当前服务尚不支持配图检查，请更新服务后重新检查。尚未创建任务。',
  )
  ensure(
    !body.cadence || reply.schedule !== undefined,
    '当前服务尚不支持分批排期，请更新服务后重新预览。尚未创建任务。',
  )
  return reply
}

/** What stands in the way of the tasks by a check; else empty. */
export function firstObstacle({ imageCheck, checks, titleChecks }: MaterialPreflightReply): string {
  const fails = (list: readonly { ready: boolean }[] = []) => list.some(({ ready }) => !ready)
  if (fails(imageCheck?.checks)) {
    return '配图检查未通过，请按提示调整图片或明确选择仅发文字，尚未创建任务。'
  }
  if (fails(checks)) {
    return '发布信息尚未完整，请按下方提示补全企业地址或文章配图，再重新检查。尚未创建任务。'
  }
  return fails(titleChecks)
    ? '请根据标题检查结果修改小红书最终标题，再重新检查。尚未创建任务。'
    : ''
}

/** The request carries the digests of the check that the user has seen. */
export function freezeRequest(
  mode: CreationMode,
  body: CreateBody,
  check: MaterialPreflightReply,
): PendingCreateRequest {
  return {
    mode,
    requestId: newRequestId(),
    body: {
      ...body,
      ...(body.cadence && { scheduleReview: check.schedule?.review }),
      materialReview: check.fingerprint,
      ...(body.platformTitles && { publicationReview: check.publicationReview }),
    },
  }
}

/** With these the service wants a new check. Any other refusal may be about tasks that are there already. */
const REFUSALS = [
  'PUBLISH_IMAGES_REQUIRED',
  'PUBLISH_MATERIALS_REQUIRED',
  'PUBLISH_MATERIALS_REVIEW_REQUIRED',
  'PUBLISH_TITLE_INVALID',
  'PUBLISH_TITLE_REVIEW_REQUIRED',
  'PUBLISH_SCHEDULE_EXPIRED',
  'PUBLISH_SCHEDULE_REVIEW_REQUIRED',
]

/** Tells in words what was created. `keep` holds the request until its outcome is known. */
export async function createPublishTasks(
  request: PendingCreateRequest,
  accounts: readonly PlatformAccountRecord[],
  keep: (request: PendingCreateRequest | undefined) => void,
  step: Step,
): Promise<string> {
  const { mode, requestId, body } = request
  const create = mode === 'scheduled' ? ConsoleApi.schedulePublish : ConsoleApi.desktopPublishQueue
  const { reply, created } = await runAttempt(step, { key: requestId }, 'send', {
    keep: (attempt) => keep(attempt && request),
    send: () => create(body, requestId).then(readCreated),
    isPending: () => false,
    isRefusal: (error) => isDefiniteRefusal(error) && REFUSALS.includes(error.details.code ?? ''),
  })

  const skipped = numberOr(
    reply.skipped,
    body.contentIds.length * body.platformAccounts.length - created,
  )
  const kind = mode === 'scheduled' ? '排期' : '发布'
  const next = created > 0 ? '等待桌面端执行。' : '可在发布记录查看结果或单独重试。'
  const warning = taskQualificationSummary(
    blockedQualificationWarnings(reply.qualificationWarnings),
    accounts,
  )
  return `已新增 ${created} 条${kind}任务，跳过 ${skipped} 个已有记录的目标。${next} ${warning}`.trim()
}

function readCreated(value: unknown) {
  const reply = asObject(value)
  return { reply, created: parsePublishTasks(reply.items).length }
}
