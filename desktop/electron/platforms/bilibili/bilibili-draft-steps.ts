import type { LoadedImage } from '../../publishing/content/prepared-content.ts'
import { confirmCover, uploadImages, withUpload } from '../kit/staged/picker-steps.ts'
import { declareAi, replaceDraft } from '../kit/staged/staged-steps.ts'
import { parseBilibiliContentTopics } from './bilibili-content.ts'
import { coverDiagnosticText } from './bilibili-cover-diagnostic.ts'
import type { BilibiliRun } from './bilibili-run.ts'
import { BILIBILI_TEXTS as TEXTS, coverNotConfirmed, FAILURES } from './bilibili-texts.ts'

export function bilibiliSteps(run: BilibiliRun) {
  return {
    'write-draft': () => replaceDraft(run, TEXTS),
    'upload-images': () => uploadImages(run, TEXTS),
    async 'set-cover'() {
      run.stage('cover')
      await checkTopics(run)
      const [image] = run.content.images
      if (image) await setCover(run, image)
    },
    'declare-ai': () => declareAi(run, TEXTS, run.waits.declaration),
  }
}

/** Topics are never entered: the article goes out without them where the page has its entry for them. */
async function checkTopics(run: BilibiliRun): Promise<void> {
  const topics = parseBilibiliContentTopics(`${run.content.title}\n${run.content.plain}`)
  const fields = await run.browser.command('fields', { topics, write: false })
  if (topics.length === 0) return
  if (fields.topics?.reason === 'picker-dom-unobserved') {
    run.spec = { ...run.spec, topicsSkipped: topics }
  } else if (!fields.ready) {
    run.fail(FAILURES.topicsUnreadable)
  }
}

/** Switches the custom cover on and uploads the first image once more. */
async function setCover(run: BilibiliRun, image: LoadedImage): Promise<void> {
  const { keys } = await run.wait(run.waits.coverReady, FAILURES.coverSwitchedOff, async () => {
    const cover = await run.browser.command('cover', { write: true })
    if (cover.ambiguous) run.fail(FAILURES.severalCoverAreas)
    return cover.known && cover.prepared !== false && cover
  })
  await withUpload(run, TEXTS, { image, purpose: 'cover' }, async () => {
    let diagnostic = 'not-started'
    const isSet = await confirmCover(run, TEXTS, keys, (answer) => {
      diagnostic = coverDiagnosticText(answer)
    })
    if (!isSet) run.fail(coverNotConfirmed(diagnostic))
  })
}
