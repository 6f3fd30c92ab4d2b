import type { PlatformModule } from '../kit/platform-module.ts'
import { readDouyinMusicSnapshot, readDouyinVideoSnapshot } from './content/douyin-claim.ts'
import { DouyinPublishingAdapter } from './douyin-adapter.ts'
import { DOUYIN_RECHECK } from './douyin-recheck.ts'
import { DOUYIN_PAGES } from './douyin-window.ts'

export const douyin: PlatformModule = {
  platformKey: 'douyin',
  createAdapter: (options) => new DouyinPublishingAdapter(options),
  commandFunction: DOUYIN_PAGES.commandFunction,
  claimReaders: [readDouyinMusicSnapshot, readDouyinVideoSnapshot],
  recheck: DOUYIN_RECHECK,
}
