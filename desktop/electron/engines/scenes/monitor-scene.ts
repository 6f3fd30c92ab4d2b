/** The harmless details of a failure in an engine window, and the capture of its page if one began. */
export interface MonitorScene {
  [detail: string]: unknown
  sceneDocumentCount?: number
  /** Completes in the background; null when no bundle could be made. */
  pageBundlePending?: Promise<object | null>
}
