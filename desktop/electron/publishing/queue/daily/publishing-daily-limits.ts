import { lstat } from 'node:fs/promises'
import { isPublishId } from '#bridge/identifiers.ts'
import type { DailySchedule } from '#bridge/publishing-queue.ts'
import { isWhole } from '#bridge/shapes.ts'
import { sha256 } from '../../../core/digest.ts'
import type { StringEncryption } from '../../../core/string-encryption.ts'
import { beijingDay, DAY_MS } from '../../../core/beijing-time.ts'
import { unlessMissing } from '../../journal/journal-files.ts'
import { DOCUMENT_NAME, documentKey, type OwnerDocument } from '../../journal/owner-document.ts'
import { PublishingJournal } from '../../journal/publishing-journal.ts'
import type { PublishingContext } from '../../publishing-context.ts'
import { publishFail } from '../../publishing-error.ts'
import {
  canUse,
  failUnreadableLimits,
  MAX_USED_SLOTS,
  parseDailyLimitState,
  type DailyLimitState,
  type UsedSlot,
} from './daily-limit-state.ts'
import { dailyWindow, isSameWindow } from './daily-slots.ts'

export interface DailyLimitsOptions {
  root: string
  encryption: StringEncryption
  now?: () => number
}

interface Account {
  platformKey: string
  accountId: string
}

/** Takes the account's slot for an attempt, or refuses. The same attempt may ask again. */
export type SlotGuard = (task: Account & { id: string }, attempt: number) => Promise<void>

const MAX_RECORD_BYTES = 4 * 1024 * 1024

/**
 * Holds each platform account to one automatic submission in each daily slot. A slot is used from the
 * submit boundary on, whatever becomes of the post. A record that can't be read is never replaced.
 */
export class PublishingDailyLimits {
  private readonly journal: PublishingJournal<OwnerDocument>
  private readonly now: () => number

  constructor({ root, encryption, now = Date.now }: DailyLimitsOptions) {
    this.journal = new PublishingJournal({ root, encryption })
    this.now = now
  }

  async read(context: PublishingContext): Promise<DailyLimitState> {
    const key = keyOf(context)
    const file = await lstat(this.journal.file(key, DOCUMENT_NAME)).catch(unlessMissing)
    if (!file) return { schema: 1, latestDay: '', entries: [] }
    if (!file.isFile() || file.size > MAX_RECORD_BYTES) failUnreadableLimits()
    const record = await this.journal.read(key, DOCUMENT_NAME)
    context.assertCurrent()
    return parseDailyLimitState(record?.data)
  }

  /** Only helps to choose a task. The guard decides. */
  async available(
    context: PublishingContext,
    schedule: DailySchedule,
    account: Account,
  ): Promise<boolean> {
    const window = dailyWindow(schedule, this.now())
    return window !== undefined && canUse(await this.read(context), window, bindingOf(account))
  }

  /** Bound to the present slot: a submission takes place in the slot in which its work began. */
  guard(context: PublishingContext, schedule: DailySchedule): SlotGuard {
    const window = dailyWindow(schedule, this.now()) ?? failLimit()
    return async (task, attempt) => {
      if (!isPublishId(task.id) || !isWhole(attempt, 1)) {
        publishFail('INVALID_REQUEST', '发布限量任务版本无效')
      }
      const use = { ...window, binding: bindingOf(task), taskId: task.id, attempt }
      await this.journal.serial(keyOf(context), DOCUMENT_NAME, () =>
        this.consume(context, schedule, use),
      )
      context.assertCurrent()
    }
  }

  drain(): Promise<void> {
    return this.journal.drain()
  }

  private async consume(
    context: PublishingContext,
    schedule: DailySchedule,
    use: UsedSlot,
  ): Promise<void> {
    const isOpen = () => isSameWindow(use, dailyWindow(schedule, this.now()))
    const state = await this.read(context)
    if (!isOpen() || !canUse(state, use, use.binding, use)) failLimit()
    // Only this very attempt can be in the slot by now.
    if (state.entries.some((used) => used.binding === use.binding && isSameWindow(used, use)))
      return

    const oldestDay = beijingDay(this.now() - 2 * DAY_MS)
    const kept = state.entries.filter(({ day }) => day >= oldestDay)
    if (kept.length >= MAX_USED_SLOTS) {
      publishFail('DAILY_PUBLISH_RECORD_FULL', '本机限量记录已满，请先核对；未继续提交')
    }
    const data: DailyLimitState = { schema: 1, latestDay: use.day, entries: [...kept, use] }
    const record = { deviceId: 'daily-publishing-limit', data }
    await this.journal.write(keyOf(context), DOCUMENT_NAME, record)
    if (!isOpen()) failLimit()
  }
}

function keyOf(context: PublishingContext): string {
  context.assertCurrent()
  return documentKey(context, '发布限量登录范围无效')
}

function bindingOf({ platformKey, accountId }: Account): string {
  if (!platformKey || !isPublishId(accountId)) {
    publishFail('INVALID_SERVER_RESPONSE', '发布限量账号无法核对')
  }
  return sha256(JSON.stringify([platformKey, accountId]))
}

function failLimit(): never {
  publishFail('DAILY_PUBLISH_LIMIT', '当前发布时段已结束或该账号已使用本时段名额，请等待下一个时段')
}
