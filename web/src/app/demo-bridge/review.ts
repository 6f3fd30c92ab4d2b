import { channelError } from '#bridge/channel.ts'
import type { PublishingTaskSnapshot } from '#bridge/publishing-snapshot.ts'
import { ApiError, apiRequest, jsonBody } from '../../api/request.ts'
import type { PublishTaskRecord } from '../../contracts/publishing/publishing-task.ts'
import { nameList } from '../../contracts/readers.ts'
import { newRequestId } from '../../domain/request-id.ts'
import { readTask } from '../../pages/publishing/data/full-reads.ts'
import type { Answers } from './channel.ts'

const PROTOCOLS = {
  imagePolicyProtocol: 1,
  publicationProtocol: 1,
  sohuDeclarationProtocol: 1,
  douyinMusicProtocol: 1,
}

interface Claim {
  attempt: number
  leaseToken: string
  task: PublishTaskRecord
  article: { title: string; content: string; contentHash: string }
}

interface Review {
  claim: Claim
  snapshot: PublishingTaskSnapshot
  /** Ends the wait of an approved task for the next look. */
  goOn?: () => void
}

/** Takes single tasks of the service through review and approval. No platform ever sees them. */
export function demoReview(): Answers {
  const reviews = new Map<string, Review>()
  const snapshotOf = (taskId: unknown) => reviews.get(String(taskId))?.snapshot ?? null

  const begin = async (taskId: string, route: 'claim' | 'retry-and-claim') => {
    const task = await readTask(taskId)
    const claim = (await post(taskId, route, {
      requestId: newRequestId(),
      expectedAttempt: task?.attempt,
    })) as Claim
    const { title, accountName, platformKey, imagePolicy, sohuDeclaration, declareAI } = claim.task
    const snapshot: PublishingTaskSnapshot = {
      taskId,
      title,
      accountName,
      platformKey,
      imagePolicy,
      sohuDeclaration,
      declareAI,
      article: claim.article,
      phase: 'review',
      message: '请核对文章和目标账号',
      canApprove: true,
      canFocus: false,
    }
    reviews.set(taskId, { claim, snapshot })
    return snapshot
  }

  return {
    prepare: ({ taskId }) =>
      snapshotOf(taskId)?.phase === 'review' ? snapshotOf(taskId) : begin(String(taskId), 'claim'),
    retry: ({ taskId }) => begin(String(taskId), 'retry-and-claim'),
    async approve({ taskId }) {
      const review = reviews.get(String(taskId))
      if (review?.snapshot.phase !== 'review') {
        throw channelError({
          code: 'PUBLISH_REVIEW_REQUIRED',
          message: '请重新打开本机审核，核对文章后再继续',
        })
      }
      await publish(review)
      return review.snapshot
    },
    status({ taskId }) {
      const review = reviews.get(String(taskId))
      review?.goOn?.()
      return snapshotOf(taskId)
    },
    async close({ taskId }) {
      const review = reviews.get(String(taskId))
      if (review && ['review', 'preparing'].includes(review.snapshot.phase)) {
        move(review, 'stopped', '本次执行已结束')
        review.goOn?.()
        await report(review, 'fail', { reason: 'interrupted' })
      }
      return snapshotOf(taskId)
    },
    focus({ taskId }) {
      if (snapshotOf(taskId)?.canFocus) return snapshotOf(taskId)
      throw channelError({ code: 'PUBLISH_WINDOW_UNAVAILABLE', message: '原发布窗口已关闭' })
    },
    watchResult: () => true,
    localTasks: ({ taskIds }) => nameList(taskIds).filter((id) => reviews.has(id)),
    statuses: ({ taskIds }) => nameList(taskIds).map(snapshotOf),
  }
}

async function publish(review: Review): Promise<void> {
  const { task, article } = review.claim
  move(review, 'preparing', '正在填写标题和正文')
  await new Promise<void>((resolve) => {
    review.goOn = resolve
  })
  if (review.snapshot.phase === 'stopped') return
  await report(review, 'submit', {})
  const url = `https://${task.platformKey.replace('_', '-')}.example/p/${task.id}`
  await report(review, 'complete', { url, contentHash: article.contentHash })
  move(review, 'done', '发布结果已同步')
}

function move(review: Review, phase: PublishingTaskSnapshot['phase'], message: string): void {
  review.snapshot = {
    ...review.snapshot,
    phase,
    message,
    article: undefined,
    canApprove: false,
    canFocus: phase === 'preparing',
  }
}

function report({ claim: { task, attempt, leaseToken } }: Review, route: string, body: object) {
  return post(task.id, route, { attempt, leaseToken, ...body })
}

async function post(taskId: string, route: string, body: object): Promise<unknown> {
  try {
    return await apiRequest(`/desktop/publish-queue/${taskId}/${route}`, {
      method: 'POST',
      body: jsonBody({ ...PROTOCOLS, ...body }),
    })
  } catch (error) {
    if (!(error instanceof ApiError)) throw error
    throw channelError({
      code: error.details.code ?? 'CLOUD_REQUEST_FAILED',
      message: error.message,
    })
  }
}
