import type { ExpectedTask } from '../../../api/calls/publish-tasks.ts'
import {
  isTaskArchived,
  isTaskDeleted,
  isTaskReleased,
  type PublishTaskRecord,
} from '../../../contracts/publishing/publishing-task.ts'
import { isInterrupted, isRunning } from './task-status.ts'

const RELEASE =
  '仅结束当前平台账号的这条任务，保留文章原稿、其他平台任务和历史证据。释放后可重新选择发布；不会删除或撤回平台上的作品。'

/** The housekeeping of one task. None of it publishes anything. */
export const TASK_ACTIONS = {
  archive: {
    heading: '移出待处理',
    confirm: '确认移出待处理',
    explanation:
      '停止在待处理列表提醒，移到“已归档”。原发布结果、原稿和历史证据保留，同账号目标仍受防重复保护；不会删除平台作品或重新投稿。',
    done: '已移出待处理。原结果、防重复记录和文章均保留，可在已归档查看。',
  },
  unarchive: {
    heading: '恢复到列表',
    confirm: '确认恢复到列表',
    explanation: '恢复这条记录到原状态分组，不会重新排队、恢复自动执行或重复发表。',
    done: '记录已恢复到列表，不会重新排队或自动发表。',
  },
  stop: {
    heading: '停止执行',
    confirm: '确认停止',
    explanation:
      '停止后核对平台实际结果。若已进入提交阶段，任务会保留为结果待确认，不会立即释放文章。',
    done: '已请求停止。提交结果不明时请先核对平台，再确认未发表并释放。',
  },
  restore: {
    heading: '恢复记录',
    confirm: '确认恢复记录',
    explanation: '仅恢复这条历史记录。文章仍可重新选择，不恢复原排期，也不会自动执行。',
    done: '已恢复历史记录。文章仍已释放，不会恢复排期或自动重发。',
  },
  delete: {
    heading: '删除任务并释放文章',
    confirm: '确认删除',
    explanation: `${RELEASE}记录将移到“已删除”，可恢复查看。`,
    done: '已删除任务并释放文章，原稿保留；可在“已删除”恢复记录。',
  },
  release: {
    heading: '取消任务并释放文章',
    confirm: '确认取消并释放',
    explanation: RELEASE,
    done: '已取消任务并释放文章，可从文章列表重新选择发布。',
  },
}

export type TaskAction = keyof typeof TASK_ACTIONS

export function offeredActions(task: PublishTaskRecord): [action: TaskAction, label: string][] {
  if (isTaskArchived(task)) return [['unarchive', '恢复到列表']]
  if (isTaskDeleted(task)) return [['restore', '恢复记录']]
  if (isRunning(task)) return [['stop', '停止执行']]

  const { status } = task
  const offered: [TaskAction, string][] = []
  if (status !== 'published' && !isTaskReleased(task)) {
    offered.push(['release', status === 'uncertain' ? '确认未发表并释放' : '取消并释放文章'])
  }
  if (status !== 'published') offered.push(['delete', '删除任务'])
  if (status !== 'queued')
    offered.push(['archive', isInterrupted(task) ? '移出待处理' : '归档记录'])
  return offered
}

/** An article that is let go can be published anew, so one that may be out needs the user's word. */
export function needsConfirmation(action: TaskAction, task: PublishTaskRecord): boolean {
  const releases = (action === 'delete' || action === 'release') && !isTaskReleased(task)
  return releases && (task.attempt > 0 || task.status === 'uncertain')
}

export function expectedState({ attempt, updatedAt }: PublishTaskRecord): ExpectedTask {
  return { expectedAttempt: attempt, expectedUpdatedAt: updatedAt }
}
