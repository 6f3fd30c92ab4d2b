import { sleep } from '../../core/timers.ts'

const LIMIT_MS = 90_000
const POLL_MS = 50

/** All that may be at work when an update is to install, each with the way to end it. */
export interface UpdateFenceServices {
  /** Stops the queues and saves that they are off. */
  publishingQueue?: { pauseForUpdate(): Promise<void> }
  /** Completes when every interrupted task is saved and reported. */
  publishing?: { stopForUpdate(): Promise<void> }
  publishingJournal?: { drain(): Promise<void> }
  /** Aborts every collection of scenes; `nativeOperations` tells when they have ended. */
  publishingScenes?: { stopForUpdate(): void }
  monitoring?: {
    /** Refuses new runs, aborts those under way and completes when they have ended. */
    stopForUpdate(): Promise<void>
    busy(): boolean
    /** A run could not save how it was interrupted. */
    readonly updateSaveFailed: boolean
  }
  training?: { stopForUpdate(): Promise<void>; hasActive(): boolean }
  platformAuth: { busy(): boolean }
  platformLoginCheck?: { stopForUpdate(): Promise<void> }
  /** One entry for each piece of native work in progress. */
  nativeOperations: { readonly size: number }
  /** Closes every window but the console's. */
  closeWindows: () => void
}

/**
 * Brings all work of the client to an end that its records can vouch for, before an installer ends the
 * host. Fails if anything could not be saved or takes too long; what was stopped then stays stopped.
 */
export async function prepareDesktopUpdate(
  services: UpdateFenceServices,
  limitMs: number = LIMIT_MS,
): Promise<void> {
  const over = new AbortController()
  const timeUp = sleep(limitMs, over.signal).then(() => {
    throw new Error('update-drain-timeout')
  })
  // Work that ends too late for the update must be recorded all the same, so the steps go on.
  await Promise.race([stopEverything(services), timeUp]).finally(() => over.abort())
}

async function stopEverything(services: UpdateFenceServices): Promise<void> {
  const { publishingQueue, publishingJournal, monitoring } = services
  // All of them stop taking new work before any is waited for.
  const stopped = Promise.all([
    publishingQueue?.pauseForUpdate(),
    services.publishing?.stopForUpdate(),
    monitoring?.stopForUpdate(),
    services.training?.stopForUpdate(),
    services.platformLoginCheck?.stopForUpdate(),
  ])
  services.publishingScenes?.stopForUpdate()
  services.closeWindows()
  await stopped
  while (isBusy(services)) await sleep(POLL_MS)
  await publishingJournal?.drain()
  if (monitoring?.updateSaveFailed) throw new Error('monitor-record-not-saved')
  // A start that was admitted just before may have switched a queue on again.
  await publishingQueue?.pauseForUpdate()
}

function isBusy(services: UpdateFenceServices): boolean {
  const { nativeOperations, monitoring, training, platformAuth } = services
  return (
    nativeOperations.size > 0 ||
    (monitoring?.busy() ?? false) ||
    (training?.hasActive() ?? false) ||
    platformAuth.busy()
  )
}
