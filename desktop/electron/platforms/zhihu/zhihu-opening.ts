import { publishingPageKind } from '../../publishing/window/observation/page-kind.ts'
import type { Failure } from '../kit/adapter-run.ts'
import { editorReloads, waitForEditor } from '../kit/draft-steps.ts'
import type { ZhihuRun } from './zhihu-run.ts'

/** Gets the editor on screen, also from the home page on which a sign-in ends. */
export async function openZhihuEditor(run: ZhihuRun) {
  const { browser } = run
  await browser.loadEditor()
  const returnToEditor = editorReloads(
    run,
    async () =>
      publishingPageKind('zhihu', browser.url()) === 'creator-home' && browser.authenticated(),
  )
  return waitForEditor(
    run,
    () => browser.command('inspect'),
    (_inspection, stage) => {
      run.stage(stage)
      return returnToEditor()
    },
  )
}

/** The open draft gets its number with the editor's first autosave. */
export function waitForDraftId(run: ZhihuRun, failure: Failure): Promise<string> {
  return run.wait(run.waits.draftSave, failure, async () => {
    const { draftId } = await run.browser.command('inspect')
    // It becomes part of addresses that the window loads.
    return typeof draftId === 'string' && /^\d+$/u.test(draftId) ? draftId : undefined
  })
}
