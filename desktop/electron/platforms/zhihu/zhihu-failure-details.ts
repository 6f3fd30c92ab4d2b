import { UserFacingError } from '#bridge/user-facing-error.ts'
import {
  zhihuContentDiagnosticText,
  zhihuImageDiagnosticText,
  zhihuImageLibraryDiagnosticText,
} from './zhihu-diagnostic-texts.ts'
import type { ZhihuRun } from './zhihu-run.ts'

const LIBRARY_FAILURES = [
  'ZH_IMAGE_UPLOAD_FAILED',
  'ZH_IMAGE_INSERT_FAILED',
  'ZH_IMAGE_PROVIDER_REJECTED',
]

/** Appends to a failure's message what the page shows of its cause. */
export async function explainFailure(
  { browser, spec }: ZhihuRun,
  failure: unknown,
  { checkingSavedDraft }: { checkingSavedDraft: boolean },
): Promise<void> {
  if (!(failure instanceof UserFacingError)) return
  const { code } = failure
  const append = async (observation: Promise<unknown>, describe: (value: unknown) => string) => {
    failure.message += await observation.then(describe, () => '')
  }
  if (code === 'ZH_IMAGE_UPLOAD_FAILED')
    await append(browser.command('image-diagnostic'), zhihuImageDiagnosticText)
  if (LIBRARY_FAILURES.includes(code)) {
    await append(browser.command('image-library-diagnostic'), zhihuImageLibraryDiagnosticText)
  }
  if (code === 'ZH_CONTENT_MISMATCH' || (code === 'ZH_DRAFT_NOT_SAVED' && checkingSavedDraft)) {
    await append(browser.command('content-diagnostic', spec), zhihuContentDiagnosticText)
  }
}
