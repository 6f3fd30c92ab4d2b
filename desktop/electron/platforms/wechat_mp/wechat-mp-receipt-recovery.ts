import type { Receipt } from '../../publishing/adapter-contract.ts'
import { publishFail } from '../../publishing/publishing-error.ts'
import {
  PUBLISHING_EXTERNAL_WAIT_MS,
  PUBLISHING_RESULT_REFRESH_MS,
} from '../../publishing/window/wait-policy.ts'
import {
  recoverPublicReceipt,
  type RecoveryOptions,
  type RecoveryRules,
} from '../kit/public-receipt-recovery.ts'
import { publicWechatMpNavigationUrl } from './wechat-mp-addresses.ts'
import {
  lacksOnlyImages,
  reportIntegrity,
  showsArticle,
  type PublicRead,
} from './wechat-mp-public-read.ts'
import { WECHAT_MP_CHECKPOINTS } from './wechat-mp-receipt-checkpoint.ts'
import { WECHAT_MP_PAGES } from './wechat-mp-window.ts'

/** Loading such a page again would take it away from under a person's hands. */
const AWAITS_PERSON = new Set(['login', 'verification', 'admin-scan', 'account-action'])

const READING = {
  pages: {
    ...WECHAT_MP_PAGES,
    name: '公众号公开文章只读核验',
    errorPrefix: 'WX_RECOVERY',
    canonical: publicWechatMpNavigationUrl,
  },
  show: false,
  timeoutMs: PUBLISHING_EXTERNAL_WAIT_MS,
  pollMs: 2000,
  texts: {
    elsewhere: '公众号文章地址已变化，未同步结果',
    movedWhileReading: '公众号只读核验期间地址已变化',
    stopped: '已停止只读核验，未再次发表',
    unconfirmed: '公众号公开文章尚未通过完整核验，可稍后继续核验；未再次发表',
  },
}

export async function recoverWechatMpReceipt(
  options: RecoveryOptions & { now?: () => number },
): Promise<Receipt> {
  const { checkpoint, assertCurrent, now = Date.now } = options
  if (!WECHAT_MP_CHECKPOINTS.isCheckpoint(checkpoint) || typeof assertCurrent !== 'function') {
    publishFail('RECEIPT_RECOVERY_UNAVAILABLE', '公众号公开文章核验记录无效')
  }
  const { url, title, text, html, imageKeys, markers } = checkpoint
  const spec = { title, text, html, imageKeys, images: markers.map((marker) => ({ marker })) }
  let read: PublicRead = {}
  let refreshedAt: number | undefined

  const rules: RecoveryRules = {
    ...READING,
    async showsPost(browser) {
      read = (await browser.command('public', spec)) as PublicRead
      return showsArticle(read, url)
    },
    async betweenLooks(browser, whileCurrent) {
      if (lacksOnlyImages(read)) await whileCurrent(browser.command('public-reveal-image', spec))
      refreshedAt ??= now()
      const isDue = now() - refreshedAt >= PUBLISHING_RESULT_REFRESH_MS
      if (!isDue || browser.window.webContents.isLoadingMainFrame()) return
      const shown = await whileCurrent(browser.readResultState({ title, now: now() }))
      const isAtPost = publicWechatMpNavigationUrl(browser.url()) === url
      if (shown && !AWAITS_PERSON.has(shown.state) && isAtPost)
        await whileCurrent(browser.load(url))
      refreshedAt = now()
    },
  }
  const receipt = await recoverPublicReceipt(checkpoint, rules, options)
  reportIntegrity(read, options.onObservation)
  return receipt
}
