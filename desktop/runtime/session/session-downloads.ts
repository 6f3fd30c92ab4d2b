import { EventEmitter } from 'node:events'
import { rm } from 'node:fs/promises'
import type { Protocol } from 'devtools-protocol'
import type * as Electron from 'electron'
import type { Browser } from '../chromium/browser.ts'
import { frames } from '../windows/contents-registry.ts'
import { createEvent } from '../event.ts'
import { getPath } from '../app/paths.ts'
import { toHost } from './scheme.ts'

/**
 * Offers the downloads of a session's pages to its "will-download" listeners. What none of them
 * cancels is saved to the downloads folder: there is nobody to ask for a name. Returns the function
 * that ends it.
 */
export async function offerDownloads(
  browser: Browser,
  session: EventEmitter,
  browserContextId: string | undefined,
): Promise<() => void> {
  const stopListening = browser.root.on('Browser.downloadWillBegin', (download) => {
    const contents = frames.get(download.frameId)?.contents
    if (contents?.session !== session) return
    const item = new DownloadItemStandIn(browser, download, browserContextId)
    const event = createEvent()
    session.emit('will-download', event, item, contents)
    if (event.defaultPrevented) item.cancel()
  })
  await browser.root.send('Browser.setDownloadBehavior', {
    behavior: 'allow',
    browserContextId,
    downloadPath: getPath('downloads'),
    eventsEnabled: true,
  })
  return stopListening
}

class DownloadItemStandIn extends EventEmitter implements DownloadItemInterface {
  private readonly browser: Browser
  private readonly download: Protocol.Browser.DownloadWillBeginEvent
  private readonly browserContextId: string | undefined
  private state: ReturnType<Electron.DownloadItem['getState']> = 'progressing'

  constructor(
    browser: Browser,
    download: Protocol.Browser.DownloadWillBeginEvent,
    browserContextId: string | undefined,
  ) {
    super()
    this.browser = browser
    this.download = download
    this.browserContextId = browserContextId
    const stopListening = browser.root.on('Browser.downloadProgress', (progress) => {
      if (progress.guid !== download.guid || progress.state === 'inProgress') return
      stopListening()
      this.end(progress)
    })
  }

  getURL(): string {
    return toHost(this.download.url)
  }

  getFilename(): string {
    return this.download.suggestedFilename
  }

  getState(): typeof this.state {
    return this.state
  }

  cancel(): void {
    if (this.state !== 'progressing') return
    this.state = 'cancelled'
    const { browserContextId } = this
    const { guid } = this.download
    // A small file can be complete before this arrives; end() then removes it.
    this.browser.root.send('Browser.cancelDownload', { guid, browserContextId }).catch(() => {})
  }

  private end({ state, filePath }: Protocol.Browser.DownloadProgressEvent): void {
    if (state === 'completed' && this.state === 'cancelled' && filePath) {
      void rm(filePath, { force: true })
    }
    if (this.state === 'progressing') this.state = state === 'completed' ? 'completed' : 'cancelled'
    this.emit('done', createEvent(), this.state)
  }
}

type DownloadItemInterface = Pick<
  Electron.DownloadItem,
  'getURL' | 'getFilename' | 'getState' | 'cancel'
>
