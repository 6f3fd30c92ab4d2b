import { BILIBILI_EDITOR } from '../../accounts/login-rules/platform-editors.ts'
import type { Receipt, RecoverReceiptOptions } from '../../publishing/adapter-contract.ts'
import { StagedAdapter, type StagedAdapterOptions } from '../kit/staged/staged-adapter.ts'
import type { StagedPlatform, StagedRun } from '../kit/staged/staged-platform.ts'
import { prepareBilibiliContent } from './bilibili-content.ts'
import { bilibiliSteps } from './bilibili-draft-steps.ts'
import { BILIBILI_CHECKPOINTS } from './bilibili-receipt-checkpoint.ts'
import { recoverBilibiliReceipt } from './bilibili-receipt-recovery.ts'
import { BILIBILI_RECHECK } from './bilibili-recheck.ts'
import type { BilibiliShape } from './bilibili-run.ts'
import { BILIBILI_TEXTS } from './bilibili-texts.ts'
import { createBilibiliPublishingWindow } from './bilibili-window.ts'

const PLATFORM: StagedPlatform<BilibiliShape> = {
  platformKey: 'bilibili',
  texts: BILIBILI_TEXTS,
  editorUrl: BILIBILI_EDITOR,
  recheck: BILIBILI_RECHECK,
  prepareContent: prepareBilibiliContent,
  openWindow: createBilibiliPublishingWindow,
  steps: bilibiliSteps,
  isSignIn: (address) => /passport|login/iu.test(address),
  awaitsPerson: /passport|login|captcha|verify/iu,
  quietReview: true,
  beforeArticle: saveCandidate,
}

/** Publishes an article in the user's column. */
export class BilibiliPublishingAdapter extends StagedAdapter<BilibiliShape> {
  constructor(options: StagedAdapterOptions<BilibiliShape>) {
    super(PLATFORM, options)
  }

  recoverReceipt(request: RecoverReceiptOptions): Promise<Receipt> {
    return recoverBilibiliReceipt(request)
  }
}

/** From then on the post can be verified whatever happens to this run. */
function saveCandidate({ nonce, spec, options }: StagedRun, url: string): Promise<void> {
  const { title, text, imageKeys = [] } = spec
  const { contentHash } = options.article
  return options.onReceiptCandidate(
    BILIBILI_CHECKPOINTS.createCandidate({ nonce, url, title, text, imageKeys, contentHash }),
  )
}
