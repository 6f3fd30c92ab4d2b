import type { AnyRun } from './adapter-run.ts'
import type { DocumentGuard } from './document-guard.ts'

export interface PersonPermissionOptions {
  run: Pick<AnyRun, 'confirmed'>
  document: Pick<DocumentGuard, 'awaitsPermission' | 'open'>
  crossBoundary: () => Promise<void>
  /** Lets the clicks of a person pass in the document on screen. */
  openGuard: () => Promise<boolean>
}

/**
 * For a person who publishes: they cross the submit boundary once for all that they click on their way to
 * the post, in whichever document.
 */
export class PersonPermission {
  isGranted = false
  private readonly options: PersonPermissionOptions

  constructor(options: PersonPermissionOptions) {
    this.options = options
  }

  /** Called on every poll at which the draft may be published. Once a click has passed, it may be out. */
  async give(): Promise<void> {
    const { run, document, crossBoundary, openGuard } = this.options
    if (run.confirmed) return
    if (!this.isGranted) {
      await crossBoundary()
      this.isGranted = true
    }
    if (document.awaitsPermission) await document.open(openGuard)
  }
}
