/** What the host and the page agree on while the draft's images are decoded ahead of the layout. */
import { isWhole } from '#bridge/shapes.ts'

export interface PreviewRequest {
  bindingId: string
  title: string
  /** In the form for comparing. */
  text: string
  imageKeys: readonly string[]
  previewExactCanonical?: unknown
}

export interface PreviewCounts {
  complete: boolean
  loadedCount: number
  pendingCount: number
  failedCount: number
  expectedCount: number
}

/** Undefined unless the counts account for exactly the expected images, and nothing is permitted. */
export function previewCounts(
  answer: Readonly<Record<string, unknown>>,
  expectedCount: number,
): PreviewCounts | undefined {
  const { loadedCount, pendingCount, failedCount } = answer
  const isCount = (value: unknown): value is number => isWhole(value, 0, expectedCount)
  if (!isCount(loadedCount) || !isCount(pendingCount) || !isCount(failedCount)) return undefined
  const complete = loadedCount === expectedCount
  const addsUp =
    answer.allowPublish === false &&
    answer.expectedCount === expectedCount &&
    answer.complete === complete &&
    loadedCount + pendingCount + failedCount === expectedCount
  return addsUp ? { complete, loadedCount, pendingCount, failedCount, expectedCount } : undefined
}
