import { DAYU_EDITOR } from '../../accounts/login-rules/platform-editors.ts'
import { DAYU } from '../../core/settings/platforms.ts'
import { RESULT_POLL_MS } from '../../publishing/results/machine/read-options.ts'
import { StagedAdapter, type StagedAdapterOptions } from '../kit/staged/staged-adapter.ts'
import type { StagedPlatform } from '../kit/staged/staged-platform.ts'
import { prepareDayuContent } from './dayu-content.ts'
import { dayuSteps } from './dayu-draft-steps.ts'
import { DAYU_RECHECK } from './dayu-recheck.ts'
import type { DayuShape } from './dayu-run.ts'
import { DAYU_TEXTS } from './dayu-texts.ts'
import { createDayuPublishingWindow } from './dayu-window.ts'

const PLATFORM: StagedPlatform<DayuShape> = {
  platformKey: 'dayu',
  texts: DAYU_TEXTS,
  editorUrl: DAYU_EDITOR,
  recheck: DAYU_RECHECK,
  prepareContent: prepareDayuContent,
  initialSpec: { imageKeys: [] },
  openWindow: createDayuPublishingWindow,
  steps: dayuSteps,
  isSignIn: (address) => DAYU.accountFragments.some((part) => address.toLowerCase().includes(part)),
  awaitsPerson: /login|captcha|verify/iu,
  listPollMs: RESULT_POLL_MS,
  singleResultClick: true,
}

/** Publishes an article in the user's creator account. */
export class DayuPublishingAdapter extends StagedAdapter<DayuShape> {
  constructor(options: StagedAdapterOptions<DayuShape>) {
    super(PLATFORM, options)
  }
}
