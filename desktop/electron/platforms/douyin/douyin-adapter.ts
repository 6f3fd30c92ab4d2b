import type {
  ExecuteOptions,
  PrepareOptions,
  PublishingAdapter,
  Receipt,
} from '../../publishing/adapter-contract.ts'
import type { AdapterOptions } from '../kit/adapter-content.ts'
import type { PreparedDraft } from '../kit/draft-hand-over.ts'
import { runAdapter, type Platform } from '../kit/run-adapter.ts'
import { loadDouyinImages, prepareDouyinContent } from './content/douyin-content.ts'
import { loadDouyinVideoMedia } from './content/douyin-video-media.ts'
import type { DouyinSpec } from './douyin-commands.ts'
import { removePrivateFolder } from './douyin-private-folders.ts'
import { douyinDraftRoad, DouyinRoad, type DouyinRoadOptions } from './douyin-road.ts'
import type { DouyinContent, DouyinShape } from './douyin-run.ts'
import { CONTENT_FAILURES, douyinFail, douyinTexts } from './douyin-texts.ts'
import { createDouyinPublishingWindow } from './douyin-window.ts'

export interface DouyinAdapterOptions extends AdapterOptions, DouyinRoadOptions {
  openWindow?: typeof createDouyinPublishingWindow
}

/** Publishes an article as a note of pictures, or a video of the service's library. */
export class DouyinPublishingAdapter implements PublishingAdapter<DouyinContent> {
  readonly stagedSubmission = true
  readonly manualReceiptObservation = true

  private readonly options: DouyinAdapterOptions
  /** The folders of downloaded videos that no window has taken over. */
  private readonly unclaimed = new Set<string>()

  constructor(options: DouyinAdapterOptions) {
    this.options = options
  }

  /** A video's file lasts until the signal aborts, unless a run has given it to its window by then. */
  async prepare({ article, imagePolicy, signal }: PrepareOptions): Promise<DouyinContent> {
    const content = prepareDouyinContent(article)
    const source = { apiBase: this.options.apiBase, fetch: this.options.fetch, signal }
    if (content.mediaKind === 'image') {
      if (imagePolicy === 'text-only') douyinFail(CONTENT_FAILURES.textOnly)
      return loadDouyinImages(content, source)
    }
    const loaded = await loadDouyinVideoMedia(content, source)
    const { tempDir } = loaded.videoFile
    this.unclaimed.add(tempDir)
    signal.addEventListener('abort', () => void this.removeUnclaimed(tempDir))
    if (signal.aborted) await this.removeUnclaimed(tempDir)
    signal.throwIfAborted()
    return loaded
  }

  execute(request: ExecuteOptions<DouyinContent>): Promise<Receipt> {
    return this.run(request, (run) => new DouyinRoad(run, this.options))
  }

  /** For diagnosis: fills the form and leaves it to the user. It can't publish. */
  prepareDraft(request: ExecuteOptions<DouyinContent>): Promise<PreparedDraft> {
    return this.run(request, douyinDraftRoad)
  }

  private async run<Result>(
    request: ExecuteOptions<DouyinContent>,
    road: Platform<DouyinShape, Result>['road'],
  ): Promise<Result> {
    const { openWindow = createDouyinPublishingWindow } = this.options
    const mediaKind = request.article.douyinVideo === undefined ? 'image' : 'video'
    if (mediaKind === 'image' && request.imagePolicy === 'text-only') {
      douyinFail(CONTENT_FAILURES.textOnly)
    }
    let content = request.prepared
    const videoFolder = () => content?.mediaKind === 'video' && content.videoFile.tempDir
    const platform: Platform<DouyinShape, Result> = {
      platformKey: 'douyin',
      texts: douyinTexts(mediaKind),
      timing: this.options,
      prepare: async (options) => (content = await this.prepare(options)),
      spec: douyinSpec,
      openWindow: async (input) => {
        const browser = await openWindow({ ...input, mediaKind })
        const folder = videoFolder()
        if (folder && this.unclaimed.delete(folder)) browser.registerTempDir(folder)
        return browser
      },
      road,
    }
    try {
      return await runAdapter(platform, request)
    } finally {
      const folder = videoFolder()
      if (folder) await this.removeUnclaimed(folder)
    }
  }

  private async removeUnclaimed(folder: string): Promise<void> {
    if (this.unclaimed.delete(folder)) await removePrivateFolder(folder)
  }
}

function douyinSpec(content: DouyinContent): DouyinSpec {
  const { mediaKind, title, caption, text } = content
  const spec = { mediaKind, title, caption, text, imageCount: 0, imageKeys: [] }
  if (content.mediaKind === 'video') {
    return { ...spec, requireCustomCover: content.posterImage !== undefined }
  }
  const { images, douyinMusic: music } = content
  const musicKeyword = music.mode === 'search' ? music.keyword : ''
  return {
    ...spec,
    imageCount: images.length,
    ...(music.mode !== 'none' && { musicMode: music.mode, musicKeyword }),
  }
}
