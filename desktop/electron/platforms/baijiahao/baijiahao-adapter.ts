import { BAIJIAHAO_SESSION } from '../../accounts/login-rules/login-cookies.ts'
import { BAIJIAHAO_EDITOR } from '../../accounts/login-rules/platform-editors.ts'
import { BAIJIAHAO } from '../../core/settings/platforms.ts'
import { publishingPageKind } from '../../publishing/window/observation/page-kind.ts'
import { StagedAdapter, type StagedAdapterOptions } from '../kit/staged/staged-adapter.ts'
import type { StagedPlatform } from '../kit/staged/staged-platform.ts'
import { prepareBaijiahaoContent } from './baijiahao-content.ts'
import { baijiahaoSteps } from './baijiahao-draft-steps.ts'
import { BAIJIAHAO_RECHECK } from './baijiahao-recheck.ts'
import type { BaijiahaoShape } from './baijiahao-run.ts'
import { BAIJIAHAO_TEXTS } from './baijiahao-texts.ts'
import { createBaijiahaoPublishingWindow } from './baijiahao-window.ts'

const PLATFORM: StagedPlatform<BaijiahaoShape> = {
  platformKey: 'baijiahao',
  texts: BAIJIAHAO_TEXTS,
  editorUrl: BAIJIAHAO_EDITOR,
  recheck: BAIJIAHAO_RECHECK,
  prepareContent: prepareBaijiahaoContent,
  openWindow: createBaijiahaoPublishingWindow,
  steps: baijiahaoSteps,
  isSignIn: (address) => /passport|login/iu.test(address),
  hasStrayed: async ({ page }) =>
    publishingPageKind('baijiahao', page.url()) === 'creator-home' &&
    page.hasCookies([BAIJIAHAO_SESSION], { domain: BAIJIAHAO.loginDomains[0] }),
  awaitsPerson: /passport|login|captcha|verify/iu,
  tellsReview: true,
}

/** Publishes an article in the user's creator account. */
export class BaijiahaoPublishingAdapter extends StagedAdapter<BaijiahaoShape> {
  constructor(options: StagedAdapterOptions<BaijiahaoShape>) {
    super(PLATFORM, options)
  }
}
