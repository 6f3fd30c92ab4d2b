import type { DocumentGuard } from './document-guard.ts'

export interface PersonPermissionOptions {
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

  /** Called on every poll at which they may publish. */
  async give(): Promise<void> {
    const { document, crossBoundary, openGuard } = this.options
    if (!this.isGranted) {
      await crossBoundary()
      this.isGranted = true
    }
    if (document.awaitsPermission) await document.open(openGuard)
  }
}
