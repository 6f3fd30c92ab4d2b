import type { Receipt } from '../../publishing/adapter-contract.ts'
import { publishFail } from '../../publishing/publishing-error.ts'
import type { PublishingWindow } from '../../publishing/window/window-contract.ts'
import { recoverPublicReceipt, type RecoveryOptions } from '../kit/public-receipt-recovery.ts'
import { ARTICLE_HOSTS, publicBilibiliUrl } from './bilibili-addresses.ts'
import { BILIBILI_CHECKPOINTS } from './bilibili-receipt-checkpoint.ts'
import { BILIBILI_PAGES } from './bilibili-window.ts'

const READING = {
  pages: {
    ...BILIBILI_PAGES,
    name: 'B站公开文章只读核验',
    errorPrefix: 'BL_RECOVERY',
    commandHosts: ARTICLE_HOSTS,
    canonical: publicBilibiliUrl,
  },
  show: true,
  timeoutMs: 60_000,
  pollMs: 350,
  texts: {
    elsewhere: '公开文章地址与本次投稿记录不同，未同步结果',
    movedWhileReading: '只读核验期间文章地址已变化，未同步结果',
    stopped: '已停止只读核验，未再次投稿',
    unconfirmed: '公开文章尚未通过完整内容和配图核验，仍保留待核对状态',
  },
}

export async function recoverBilibiliReceipt(options: RecoveryOptions): Promise<Receipt> {
  const { checkpoint, assertCurrent } = options
  if (!BILIBILI_CHECKPOINTS.isCheckpoint(checkpoint) || typeof assertCurrent !== 'function') {
    publishFail('RECEIPT_RECOVERY_UNAVAILABLE', '公开文章核验记录无效，未打开平台')
  }
  const { url, title, text, imageKeys } = checkpoint
  const spec = { title, text, imageKeys, images: imageKeys.map(() => ({})) }
  const showsPost = async (browser: PublishingWindow) => {
    const page = await browser.command('public', spec)
    return page.matches === true && publicBilibiliUrl(String(page.url)) === url
  }
  return recoverPublicReceipt(checkpoint, { ...READING, showsPost }, options)
}
