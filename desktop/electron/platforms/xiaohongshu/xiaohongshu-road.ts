import type { Receipt } from '../../publishing/adapter-contract.ts'
import { marksOf } from '../../publishing/publishing-error.ts'
import { confirmIntent, pinArticle } from '../kit/result-steps.ts'
import type { Road } from '../kit/run-adapter.ts'
import { LongFormPath } from './long-form-path.ts'
import { ImageSteps } from './source/images/image-steps.ts'
import { SourceDraft } from './source/source-draft.ts'
import { SourcePublication } from './source/source-publication.ts'
import {
  createXiaohongshuPreviewReporter,
  describeXiaohongshuPreviewFailure,
} from './source/transport/preview-diagnostics.ts'
import {
  isOnNoteHost,
  publicXiaohongshuLongformUrl,
  publicXiaohongshuUrl,
} from './xiaohongshu-addresses.ts'
import type { XiaohongshuRun } from './xiaohongshu-run.ts'

/** The failures that an image which the platform doesn't serve could have caused. */
const PREVIEW_CODES = /^XHS_(?:EXECUTION_TIMEOUT$|IMAGE_|CONTENT_|PUBLICATION_)/u

/**
 * Every note begins as a draft in the source editor. One with bound images then goes the long way,
 * through layout, cards and the final form; any other is published where it stands.
 */
export class XiaohongshuRoad implements Road {
  readonly keepsGuardOnFailure = true

  private readonly run: XiaohongshuRun
  private readonly draft: SourceDraft
  private readonly images: ImageSteps
  private readonly longForm: LongFormPath
  private readonly previews: ReturnType<typeof createXiaohongshuPreviewReporter>

  constructor(run: XiaohongshuRun) {
    this.run = run
    this.draft = new SourceDraft(run)
    this.images = new ImageSteps(run)
    this.longForm = new LongFormPath(run)
    this.previews = createXiaohongshuPreviewReporter(() => run.browser.imagePreviewDiagnostics())
  }

  async publish(): Promise<Receipt> {
    const { run, draft, images, longForm } = this
    await draft.open()
    await run.runSteps({
      'write-draft': () => draft.write(),
      'upload-images': () => images.placeAll(),
      'prepare-form': async () => {
        await draft.finish()
        if (images.isBound) await longForm.prepare()
      },
    })
    if (images.isBound) return longForm.publish()
    return new SourcePublication(run, () => this.previews.report()).publish()
  }

  async allowNavigation(address: string): Promise<boolean> {
    await confirmIntent(this.run)
    if (!isOnNoteHost(address)) return URL.canParse(address)
    const canonical = this.longForm.hasResult ? publicXiaohongshuLongformUrl : publicXiaohongshuUrl
    return pinArticle(this.run, canonical(address))
  }

  explain(failure: unknown): void {
    const { code = '' } = marksOf(failure)
    if (!(failure instanceof Error) || code === 'EXECUTION_STOPPED') return
    failure.message += this.draft.describeStartup()
    if (this.run.confirmed || !PREVIEW_CODES.test(code)) return
    const hint = describeXiaohongshuPreviewFailure(this.previews.report(true))
    if (hint) failure.message += `。${hint}`
  }
}
