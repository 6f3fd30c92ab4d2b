import type { LoadedImage } from '../../publishing/content/prepared-content.ts'
import { confirmCover, uploadImages, withUpload } from '../kit/staged/picker-steps.ts'
import { declareAi, replaceDraft } from '../kit/staged/staged-steps.ts'
import type { BaijiahaoRun } from './baijiahao-run.ts'
import { BAIJIAHAO_TEXTS as TEXTS, FAILURES } from './baijiahao-texts.ts'

/** The platform's plan has no step and no wait for the declaration. */
const DECLARATION_MS = 20_000

export function baijiahaoSteps(run: BaijiahaoRun) {
  return {
    'write-draft': () => replaceDraft(run, TEXTS),
    'upload-images': () => uploadImages(run, TEXTS),
    async 'set-cover'() {
      run.stage('cover')
      // An article without images waits for a person to give it the cover that the platform demands.
      const [image] = run.content.images
      if (image) await setCover(run, image)
      await declareAi(run, TEXTS, DECLARATION_MS)
    },
  }
}

/** The first image is picked from the body where the page offers that, and else uploaded again. */
async function setCover(run: BaijiahaoRun, image: LoadedImage): Promise<void> {
  const { known, ambiguous, fromBody, keys = [] } = await run.browser.command('cover')
  if (!known || ambiguous) run.fail(FAILURES.noCoverArea)
  const settle = async () => {
    const isSet = await confirmCover(run, TEXTS, keys, ({ failed, reason }) => {
      if (failed && reason === 'body-cover-crop-pending') run.fail(FAILURES.cropPending)
    })
    if (!isSet) run.fail(FAILURES.coverNotShown)
  }
  if (!fromBody) return withUpload(run, TEXTS, { image, purpose: 'cover' }, settle)

  const bodyImageKeys = run.spec.imageKeys
  const { inserted } = await run.browser.imageCommand({ purpose: 'cover', fromBody, bodyImageKeys })
  if (!inserted) run.fail(FAILURES.noBodyCoverEntry)
  return settle()
}
