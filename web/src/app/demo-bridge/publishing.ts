import { channelError, type SendRequest } from '#bridge/channel.ts'
import { PUBLISHING_FAILURES } from '#bridge/publishing-channel.ts'
import { asObject, textOr } from '../../contracts/readers.ts'
import { beijingDay } from '../../domain/time/beijing-time.ts'
import { getSessionUser } from '../../session/session-store.ts'
import { demoChannel } from './channel.ts'
import { demoPlanning } from './planning.ts'
import { demoReview } from './review.ts'

const STEPS = [
  { phase: 'preparing', message: '正在打开平台编辑器' },
  { phase: 'preparing', message: '正在填写标题和正文' },
  { phase: 'preparing', message: '正在上传并核对正文配图' },
  { phase: 'submit-intent', message: '正在确认提交权限' },
  { phase: 'receipt', message: '正在核对公开文章地址和完整内容' },
]

const PUBLISHED = { phase: 'done', message: '发布结果已同步' }
const IN_REVIEW = {
  phase: 'uncertain',
  message: '平台已接收投稿，正在审核中；请等待审核，不要重复发布',
}
const QUOTA_USED = {
  phase: 'stopped',
  message: '本次执行已结束',
  failure: { code: 'BL_DAILY_QUOTA_EXCEEDED', stage: 'platform-review' },
  canFocus: true,
}

/** What is due, and how each of them ends. */
const TASKS = [
  {
    taskId: 'demo-task-1',
    platformKey: 'zhihu',
    accountName: '示例净水官方',
    title: '净水器滤芯多久换一次：按水质和用水量估算更换周期',
    end: PUBLISHED,
  },
  {
    taskId: 'demo-task-2',
    platformKey: 'baijiahao',
    accountName: '示例净水',
    title: '母婴家庭用水：净水设备的材质、滤芯与清洁建议',
    end: IN_REVIEW,
  },
  {
    taskId: 'demo-task-3',
    platformKey: 'bilibili',
    accountName: '净水实验室',
    title: '商用直饮机的维护成本怎么比较？五项费用逐一拆解',
    end: QUOTA_USED,
  },
]

const IDLE = {
  enabled: false,
  mode: 'review',
  imagePolicy: 'require-images',
  dailySchedule: null as object | null,
}

/** A queue of three tasks: one is published, one goes to the platform's reviewers, one gets stuck. */
export function demoPublishing(): SendRequest {
  let settings = IDLE
  let due = TASKS
  let step = 0
  let waiting: object[] = []
  let last: object | null = null

  const advance = () => {
    const [task, ...rest] = due
    if (!settings.enabled || !task) return
    step += 1
    if (step < STEPS.length) return
    const { end, ...identity } = task
    if (end === IN_REVIEW) waiting = [{ ...identity, ...end, canFocus: true }]
    else last = { ...identity, ...end }
    due = rest
    step = 0
  }

  const snapshot = () => {
    const [task] = due
    return {
      ...settings,
      stopping: false,
      activeTask: settings.enabled && task ? { ...task, ...STEPS[step], canFocus: true } : null,
      waitingTasks: waiting,
      lastTask: last,
      error: '',
      dueCount: Math.max(0, due.length - 1),
      nextDueAt: `${beijingDay(1)}T04:00:00.000Z`,
      unsupportedCount: 0,
      unavailableTaskCount: 0,
      accountCheckPending: false,
      pausedAccountCount: 0,
      canDailySchedule: true,
      dailyScheduleMessage: settings.dailySchedule
        ? '每账号每时段最多1篇；等待北京时间08:00、12:00或19:00的可用名额'
        : '',
    }
  }

  return demoChannel(PUBLISHING_FAILURES, {
    queueStatus() {
      advance()
      return snapshot()
    },
    queueStart({ options }) {
      if (!settings.enabled) settings = { ...settings, ...readOptions(options), enabled: true }
      return snapshot()
    },
    queueStop() {
      settings = { ...settings, enabled: false }
      return snapshot()
    },
    queueFocus: snapshot,
    ...demoReview(),
    planning: demoPlanning(),
  })
}

function readOptions(options: unknown): Partial<typeof IDLE> {
  const { mode, imagePolicy, dailySchedule } = asObject(options)
  if (mode === 'automatic' && getSessionUser()?.manualPublishConfirm !== false) {
    throw channelError({
      code: 'PUBLISH_MANUAL_CONFIRM_REQUIRED',
      message: '此账号已开启发布前人工确认，请选择人工审核后再启动',
    })
  }
  if (dailySchedule && textOr(asObject(dailySchedule).startDate, '') <= beijingDay()) {
    throw channelError({
      code: 'INVALID_REQUEST',
      message: '新启用或修改的限量安排须从明天起生效，避免遗漏今天已经提交的文章',
    })
  }
  return {
    mode: textOr(mode, IDLE.mode),
    imagePolicy: textOr(imagePolicy, IDLE.imagePolicy),
    dailySchedule: dailySchedule ? asObject(dailySchedule) : null,
  }
}
