import { DOCUMENT_NAME, documentKey, type OwnerDocument } from '../journal/owner-document.ts'
import { PublishingJournal, type PublishingJournalOptions } from '../journal/publishing-journal.ts'
import type { PublishingContext } from '../publishing-context.ts'
import { assertPlanState } from './plan-check.ts'
import type { PublishingPlanState } from './plan.ts'

/** Keeps an owner's groups and plans in one encrypted record. One that can't be read stays as it is. */
export class PublishingPlanStore {
  private readonly journal: PublishingJournal<OwnerDocument>

  constructor(options: PublishingJournalOptions) {
    this.journal = new PublishingJournal(options)
  }

  key(context: PublishingContext): string {
    return documentKey(context, '计划登录范围无效')
  }

  async read(context: PublishingContext): Promise<PublishingPlanState> {
    const key = this.key(context)
    // An owner without plans needs no encryption.
    const [exists] = await this.journal.localTasks(key, [DOCUMENT_NAME])
    const record = exists ? await this.journal.read(key, DOCUMENT_NAME) : null
    if (!record) return { schema: 1, groups: [], plans: [] }
    assertPlanState(record.data)
    return record.data
  }

  /** `work` changes the state in place, after all earlier changes. If it throws, nothing is written. */
  change(context: PublishingContext, work: (state: PublishingPlanState) => void): Promise<void> {
    return this.inspect(context, async (data) => {
      work(data)
      context.assertCurrent()
      assertPlanState(data)
      const record = { deviceId: 'planning-state', data }
      await this.journal.write(this.key(context), DOCUMENT_NAME, record)
    })
  }

  /** No change comes between the reading and `work`, nor before a promise that it answers has settled. */
  async inspect<T>(
    context: PublishingContext,
    work: (state: PublishingPlanState) => T | Promise<T>,
  ): Promise<T> {
    return this.journal.serial(this.key(context), DOCUMENT_NAME, async () => {
      const state = await this.read(context)
      context.assertCurrent()
      return work(state)
    })
  }

  drain(): Promise<void> {
    return this.journal.drain()
  }
}
