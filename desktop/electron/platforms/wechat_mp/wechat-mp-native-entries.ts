/** The editor's entries that need more than a page command: a file chooser's grant, or a real click. */
import { clickPage } from '../../accounts/outside-windows/page-input.ts'
import type { PageAnswer } from '../../publishing/window/command-contract.ts'
import { centreOfWholeBox } from '../../publishing/window/input/click-policy.ts'
import { contentArea } from '../../publishing/window/input/content-area.ts'
import type { ImageUploadWindow } from '../../publishing/window/window-contract.ts'
import type { UploadOffer } from '../kit/common-commands.ts'
import type {
  CoverRequest,
  CoverState,
  ImageAnswer,
  WechatMpCommands,
} from './wechat-mp-commands.ts'

/** The page marks it when it is asked not to click. */
const PICKER_SCOPE = { rootSelector: '[data-vyr-image-picker="body"]' }

export interface NativeEntries {
  openImageEntry(marker: string): Promise<ImageAnswer>
  offerUpload(marker: string, offer: UploadOffer): Promise<ImageAnswer>
  /** The page's next step towards the cover. */
  writeCover(request: CoverRequest): Promise<PageAnswer<CoverState>>
}

export function nativeEntries(
  browser: ImageUploadWindow<WechatMpCommands>,
  signal: AbortSignal,
): NativeEntries {
  let coverEntryClicked = false

  /** The entry may ignore the page command's own click. */
  async function clickCoverEntry(): Promise<void> {
    if (coverEntryClicked || !(await browser.prepareNativeInput())) return
    const { ready, hitTest, target } = await browser.command('cover-open-target')
    if (ready !== true || hitTest !== true) return
    const point = centreOfWholeBox(target, contentArea(browser.window))
    if (!point || point.x <= 0 || point.y <= 0) return
    signal.throwIfAborted()
    coverEntryClicked = true
    await clickPage(browser.window.webContents, point)
  }

  return {
    async openImageEntry(marker) {
      const probe = await browser.command('image', { marker, openEntry: false })
      if (probe.opened !== true) return probe
      return browser.withImagePickerTrigger(
        () => browser.command('image', { marker }),
        PICKER_SCOPE,
      )
    },
    async offerUpload(marker, offer) {
      const ask = (openEntry: boolean) =>
        browser.command('imageUpload', { marker, ...offer, openEntry })
      const probe = await ask(false)
      const needsClick = probe.scopeReady === true && !probe.inputReady && !probe.clicked
      if (!offer.openEntry || !needsClick) return probe
      return browser.withImagePickerTrigger(() => ask(true), PICKER_SCOPE)
    },
    async writeCover(request) {
      const answer = await browser.command('cover', { ...request, write: true })
      if (!answer.ready && answer.opening === true) await clickCoverEntry()
      return answer
    },
  }
}
