/**
 * A platform's words for the failures that all runs share. They are written out whole: a platform
 * goes by different names in different messages.
 */
export interface RunTexts {
  editorNotFound: string
  editorAmbiguous: string
  draftNotEmpty: string
  /** The guard could not be put on the empty editor. */
  firstGuard: string
  /** Nor on the finished draft. */
  secondGuard: string
  /** Nor be opened for an automatic click. */
  finalGuard: string
  submissionAuthRequired: string
  /** Without it a run clicks as many steps as the page offers, each once. */
  stepsExceeded?: string
  submitTargetUnavailable: string
  publicationUnconfirmed: string
  timeout: string
  stopped: string
}
