import type { AnyRun, Failure } from './adapter-run.ts'
import { contentMatches } from './draft-steps.ts'

/** The result of a run that only fills the editor. It is no receipt: nothing has gone out. */
export interface PreparedDraft {
  draftPrepared: true
  imageCount: number
  contentHash: string
}

interface HandOver {
  imageCount: number
  draftDiffers: Failure
  /** What the window tells the user. */
  notice: { title: string; text: string }
}

/** Compares the finished draft once more, and leaves its window to the user. */
export async function handOverDraft(
  run: AnyRun,
  { imageCount, draftDiffers, notice }: HandOver,
): Promise<PreparedDraft> {
  if (!(await contentMatches(run))) run.fail(draftDiffers)
  await run.page.retain(notice.text, { kind: 'draft', title: notice.title })
  return { draftPrepared: true, imageCount, contentHash: run.options.article.contentHash }
}
