import { deadline, sleep } from '../../core/timers.ts'
import type { Receipt, RecoverReceiptOptions } from '../../publishing/adapter-contract.ts'
import { publishFail } from '../../publishing/publishing-error.ts'
import { createPublishingWindow } from '../../publishing/window/publishing-window.ts'
import type {
  PublishingWindow,
  PublishingWindowDefinition,
} from '../../publishing/window/window-contract.ts'
import { ARTICLE_HOSTS, publicBilibiliUrl } from './bilibili-addresses.ts'
import { BILIBILI_CHECKPOINTS } from './bilibili-receipt-checkpoint.ts'
import { BILIBILI_PAGES } from './bilibili-window.ts'

const MATCHES_NEEDED = 2

export interface BilibiliRecoveryOptions extends RecoverReceiptOptions {
  openWindow?: typeof createPublishingWindow
  timeoutMs?: number
  pollMs?: number
}

/** Verifies the post that a checkpoint names, in a window that can neither write nor go elsewhere. */
export async function recoverBilibiliReceipt(options: BilibiliRecoveryOptions): Promise<Receipt> {
  const { checkpoint, cookies, pageScripts, assertCurrent, onWindowReady } = options
  const { openWindow = createPublishingWindow, timeoutMs = 60_000, pollMs = 350 } = options
  if (!BILIBILI_CHECKPOINTS.isCheckpoint(checkpoint) || typeof assertCurrent !== 'function') {
    publishFail('RECEIPT_RECOVERY_UNAVAILABLE', '公开文章核验记录无效，未打开平台')
  }
  const { url, title, text, imageKeys, contentHash } = checkpoint
  const spec = { title, text, imageKeys, images: imageKeys.map(() => ({})) }
  const signal = deadline(timeoutMs, options.signal)
  const whileCurrent = async <T>(work?: Promise<T>): Promise<T | undefined> => {
    const result = await work
    signal.throwIfAborted()
    await assertCurrent()
    return result
  }

  let opened: PublishingWindow | undefined
  try {
    await whileCurrent()
    const browser = await openWindow({ cookies, pageScripts, signal }, readOnlyWindow(url))
    opened = browser
    await whileCurrent()
    onWindowReady(() => browser.focus())
    await whileCurrent(browser.load(url))
    const requireAddress = (message: string) => {
      if (publicBilibiliUrl(browser.url()) !== url) publishFail('BL_RECOVERY_URL_CHANGED', message)
    }
    for (let matches = 0; ; await whileCurrent(sleep(pollMs, signal))) {
      requireAddress('公开文章地址与本次投稿记录不同，未同步结果')
      const page = await whileCurrent(browser.command('public', spec))
      requireAddress('只读核验期间文章地址已变化，未同步结果')
      const isPost = page?.matches === true && publicBilibiliUrl(String(page.url)) === url
      matches = isPost ? matches + 1 : 0
      if (matches === MATCHES_NEEDED) return { url, contentHash }
    }
  } catch (error) {
    if (options.signal.aborted) publishFail('EXECUTION_STOPPED', '已停止只读核验，未再次投稿')
    if (signal.aborted) {
      publishFail('BL_RECOVERY_UNCONFIRMED', '公开文章尚未通过完整内容和配图核验，仍保留待核对状态')
    }
    throw error
  } finally {
    onWindowReady(null)
    // A session that can't be wiped must not cost the receipt of a post that is out.
    await opened?.dispose().catch(options.onObservation)
  }
}

function readOnlyWindow(url: string): PublishingWindowDefinition {
  return {
    ...BILIBILI_PAGES,
    name: 'B站公开文章只读核验',
    errorPrefix: 'BL_RECOVERY',
    commandHosts: ARTICLE_HOSTS,
    gateNavigation: () => true,
    beforeNavigate: (address) => publicBilibiliUrl(address) === url,
  }
}
