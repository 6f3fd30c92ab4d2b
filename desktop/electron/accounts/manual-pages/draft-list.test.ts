import { expect, test } from 'vitest'
import type { PlatformKey } from '#bridge/platforms.ts'
import { isDraftDestination, selectDraftEntry } from './draft-list.ts'

const DRAFTS = 'https://www.zhihu.com/creator/drafts'
const COLUMN_DRAFTS = 'https://zhuanlan.zhihu.com/drafts'

test.each<[what: string, platform: PlatformKey, links: string[], entry: string | undefined]>([
  ['the only list', 'zhihu', [DRAFTS, DRAFTS, 'https://www.zhihu.com/creator'], DRAFTS],
  ['neither of two', 'zhihu', [DRAFTS, `${DRAFTS}?all`], undefined],
  ["Zhihu's columns", 'zhihu', [COLUMN_DRAFTS], COLUMN_DRAFTS],
  ['no other site', 'zhihu', ['https://zhihu.example/drafts'], undefined],
  ['nothing that acts', 'zhihu', [`${DRAFTS}?do=%64elete`], undefined],
  ['nothing hidden', 'zhihu', [`${DRAFTS}?do=%2564elete`, `${DRAFTS}?%E0%A4%A`], undefined],
  [
    "WeChat's list, which is named otherwise",
    'wechat_mp',
    ['https://mp.weixin.qq.com/cgi-bin/appmsg?action=list&token=42'],
    'https://mp.weixin.qq.com/cgi-bin/appmsg?action=list&token=42',
  ],
])('drafts are found behind %s', (_what, platform, links, entry) => {
  expect(selectDraftEntry(platform, links)).toBe(entry)
})

test.each([
  [`${DRAFTS}/?page=1&tab=all`, true],
  [DRAFTS, false],
  ['https://www.zhihu.com/signin?tab=all', false],
  ['about:blank', false],
])('%s is still the list: %s', (shown, isList) => {
  expect(isDraftDestination(shown, `${DRAFTS}?tab=all`)).toBe(isList)
})
