/** What the service's assistance must know of a platform's editor, where it isn't like the others. */
export interface AssistedEditor {
  /** What `inspect` answers besides, where only the assistance has found the editor. */
  inspection?: (address: string) => object
  uploadEntry?: UploadEntry
  /** Its run writes the declaration only where a read has found the control. */
  readsDeclarationFirst?: boolean
  /** Its declaration stands in the dialog that the first publish click opens. */
  declaresInPublishDialog?: boolean
  /** Steps of `submit-target` that only open a dialog of the platform. */
  openingSteps?: readonly string[]
  recordedSteps?: RecordedSteps
}

/** For an editor whose form opens only when files were chosen on a page before it. */
export interface UploadEntry {
  /** Parts of the paths of the two pages. */
  uploadPath: string
  formPath: string
  /** Those that lead to a click on the entry. */
  commands: readonly string[]
}

/**
 * For publish clicks that each do something of their own. Only the last of them is assisted, once the page
 * function `wechat-last-step` has found it due, which knows the dialogs of WeChat alone.
 */
export interface RecordedSteps {
  names: readonly string[]
  /** What the page's guard would record of a run that has come as far as this step. */
  record: (nonce: unknown, step: string | undefined) => Record<string, unknown>
}
