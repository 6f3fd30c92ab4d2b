import { isTaskArchived, isTaskReleased } from '../../contracts/publishing/publishing-task.ts'
import { DOUYIN_TITLE_MAX } from '../../domain/publishing-options.ts'
import { CurrentTaskFinder, isLivePublishTask } from '../platform-accounts/account-tasks.ts'
import type { VideoAccount, VideoPublishContext, VideoTask } from './publish-context.ts'

export function isDouyinTitle(title: string): boolean {
  const { length } = title.trim()
  return length > 0 && length <= DOUYIN_TITLE_MAX
}

/** The task that keeps a video from going to the account once more. */
export function findLiveTask(
  tasks: readonly VideoTask[],
  videoId: string,
  account: VideoAccount,
): VideoTask | undefined {
  const task = CurrentTaskFinder(tasks, articleIdOf(videoId), account)
  return task && isLivePublishTask(task) ? task : undefined
}

/** How many of the videos can still go to the account. */
export function countTargets(
  tasks: readonly VideoTask[],
  videos: readonly { id: string }[],
  account: VideoAccount,
): number {
  return account.bound ? videos.filter(({ id }) => !findLiveTask(tasks, id, account)).length : 0
}

export type VideoState = ReturnType<typeof videoStateOf>

/** How far a video has come. With several accounts, all of this can hold at once. */
export function videoStateOf(
  videoId: string,
  { accounts, tasks: all }: Pick<VideoPublishContext, 'accounts' | 'tasks'>,
) {
  const tasks = all.filter(({ articleId }) => articleId === articleIdOf(videoId))
  const active = tasks.find(({ status }) => ['queued', 'running', 'submitting'].includes(status))
  const problem = tasks.find(isOpenProblem)
  const isAccountFree = accounts.some((one) => countTargets(tasks, [{ id: videoId }], one) > 0)
  return {
    published: tasks.find(({ status }) => status === 'published'),
    active,
    problem,
    records: tasks.length,
    // Without any account the dialog tells how to bind one.
    offersPublishing: accounts.length === 0 || isAccountFree || (!active && !problem),
  }
}

function isOpenProblem(task: VideoTask): boolean {
  const wentWrong = task.status === 'failed' || task.status === 'uncertain'
  return wentWrong && !isTaskArchived(task) && !isTaskReleased(task)
}

function articleIdOf(videoId: string): string {
  return `video:${videoId}`
}
