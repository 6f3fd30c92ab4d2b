import { isRecord } from '#bridge/shapes.ts'
import { KeyedChain } from '../../core/keyed-chain.ts'
import { nativeId } from '../../engines/catalogue/engine-catalogue.ts'
import { engineFail } from '../../engines/engine-failure.ts'
import type { MonitorContext } from '../monitor-context.ts'
import type { MonitorStore } from '../monitor-store.ts'
import { isOpen, type RunRecord } from './run-record.ts'

const MAX_JOBS = 5000

type IndexedSource = Pick<MonitorContext, 'ownerId' | 'keyHash'>

/** The jobs of a source whose runs may need recovery. It only points: the run's record decides. */
export class RecoveryIndex {
  private readonly store: MonitorStore
  private readonly updates = new KeyedChain()

  constructor(store: MonitorStore) {
    this.store = store
  }

  async ids(context: MonitorContext): Promise<string[]> {
    const jobs = await this.read(context)
    context.assertCurrent()
    return jobs
  }

  /** Asks for no login: how a run has ended is written down also when its login, or its batch, has. */
  update({ ownerId, keyHash }: IndexedSource, record: RunRecord): Promise<void> {
    return this.updates.run(`${ownerId}:${keyHash}`, async () => {
      const jobs = (await this.read({ ownerId, keyHash })).filter((id) => id !== record.jobId)
      if (isOpen(record) && record.autoRecovery === 1) jobs.push(record.jobId)
      if (jobs.length > MAX_JOBS) {
        engineFail('MONITOR_RECOVERY_LIMIT', '待恢复记录过多，原记录已保留')
      }
      await this.store.write(ownerId, 'recovery', keyHash, { version: 1, jobs })
    })
  }

  private async read({ ownerId, keyHash }: IndexedSource): Promise<string[]> {
    const stored = await this.store.read(ownerId, 'recovery', keyHash)
    if (stored === null) return []
    const jobs = isRecord(stored) && stored.version === 1 ? stored.jobs : undefined
    const isList = Array.isArray(jobs) && jobs.length <= MAX_JOBS && jobs.every(nativeId)
    if (!isList || new Set(jobs).size !== jobs.length) {
      engineFail('MONITOR_STORE_UNREADABLE', '自动恢复索引无效，原记录保留')
    }
    return jobs
  }
}
