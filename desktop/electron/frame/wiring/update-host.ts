import { prepareDesktopUpdate, type UpdateFenceServices } from '../../update/remote/update-fence.ts'
import type { MonitoringWork, PublishingWork } from './work-services.ts'

export interface UpdateHostOptions {
  services: () => Pick<
    UpdateFenceServices,
    'platformAuth' | 'platformLoginCheck' | 'nativeOperations' | 'closeWindows'
  >
  publishing: () => PublishingWork | undefined
  monitoring: () => MonitoringWork | undefined
}

/** Ends the client's work for an update that the service ordered, and lets it go on if that fails. */
export class UpdateHost {
  private readonly options: UpdateHostOptions
  /** All work has ended and is saved. */
  private drained = false

  constructor(options: UpdateHostOptions) {
    this.options = options
  }

  async prepare(): Promise<void> {
    this.drained = false
    const publishing = this.options.publishing()
    await prepareDesktopUpdate({
      ...this.options.services(),
      publishingQueue: publishing?.publishingQueue,
      publishing: publishing?.publishing,
      publishingJournal: publishing?.publishingJournal,
      publishingScenes: publishing?.publishingScenes,
      monitoring: this.options.monitoring()?.monitoring,
      training: this.options.monitoring()?.training,
    })
    await publishing?.drain()
    this.drained = true
  }

  /** What was stopped halfway stays stopped until the next start: nobody knows what it has saved. */
  release(): void {
    if (!this.drained) return
    this.options.publishing()?.releaseUpdate()
    this.options.monitoring()?.releaseUpdate()
  }
}
