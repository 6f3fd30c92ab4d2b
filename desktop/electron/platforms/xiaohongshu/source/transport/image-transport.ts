import type { WebContents, WebContentsDidStartNavigationEventParams } from 'electron'
import { isText } from '#bridge/shapes.ts'
import { DebuggerTap, DURABLE_BODIES, type TapListener } from '../../../kit/debugger-tap.ts'
import { PreviewTraffic, type PreviewSnapshot } from './preview-traffic.ts'
import type { ObserverState } from './request-log.ts'
import { transportStage, type TransportSnapshot } from './transport-stage.ts'
import { UploadTraffic } from './upload-traffic.ts'

const ENABLE_LIMIT_MS = 1500
const MAX_REQUEST_ID_LENGTH = 256

type ObservedPage = Pick<WebContents, 'debugger' | 'isDestroyed' | 'on' | 'off'>

/** Also turns on the network events on which the observers of the later stages rely. Never fails. */
export async function attachXiaohongshuImageTransport(
  contents: ObservedPage,
  { now = () => performance.now() } = {},
): Promise<ImageTransport> {
  const transport = new ImageTransport(contents, now)
  await transport.enable()
  return transport
}

/** Listens to a window's uploads and previews, to explain a failure. It delays and decides nothing. */
class ImageTransport {
  private readonly contents: ObservedPage
  private readonly uploads: UploadTraffic
  private readonly previews: PreviewTraffic
  private tap: DebuggerTap | undefined
  private seen: ObserverState = 'enable-failed'
  private ended: ObserverState | undefined

  constructor(contents: ObservedPage, now: () => number) {
    this.contents = contents
    this.uploads = new UploadTraffic(now)
    this.previews = new PreviewTraffic(now)
  }

  async enable(): Promise<void> {
    const { contents } = this
    if (contents.isDestroyed() || !contents.debugger.isAttached()) return
    this.tap = new DebuggerTap(contents, { commandMs: ENABLE_LIMIT_MS })
    this.tap.listen(this.hear)
    this.tap.onDetach(() => this.stop('detached'))
    contents.on('did-start-navigation', this.onNavigation)
    contents.on('destroyed', this.dispose)
    try {
      await this.tap.send('Network.enable', DURABLE_BODIES)
      this.seen = 'observing'
    } catch {
      // A late answer shows in the first request that is heard.
    }
  }

  /** The requests from now on belong to the next image. */
  beginAttempt(): void {
    this.uploads.beginAttempt()
  }

  snapshot(): TransportSnapshot {
    const observer = this.ended ?? this.seen
    const traffic = this.uploads.snapshot()
    const stage = transportStage(observer, traffic.attempts.at(-1))
    return {
      schema: 'xhs-image-transport/v2',
      observer,
      attribution: 'arm-window',
      ...traffic,
      stage,
    }
  }

  previewSnapshot(): PreviewSnapshot {
    return this.previews.snapshot(this.ended ?? this.seen)
  }

  readonly dispose = (): void => this.stop('closed')

  private stop(state: ObserverState): void {
    this.ended ??= state
    this.tap?.stop()
    this.contents.off('did-start-navigation', this.onNavigation)
    this.contents.off('destroyed', this.dispose)
    this.uploads.stop()
    this.previews.stop()
  }

  private readonly hear: TapListener = (method, event, fromChild) => {
    const { requestId } = event
    if (fromChild || !method.startsWith('Network.')) return
    if (!isText(requestId, 1, MAX_REQUEST_ID_LENGTH)) return
    const isPreview = this.previews.observe(requestId, method, event)
    if (this.uploads.observe(requestId, method, event) || isPreview) this.seen = 'observing'
  }

  private readonly onNavigation = (event: WebContentsDidStartNavigationEventParams): void => {
    if (event.isMainFrame && !event.isSameDocument) this.previews.documentChanged()
  }
}
