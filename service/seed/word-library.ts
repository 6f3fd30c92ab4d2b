import type { Store } from '../store.ts'
import { DEMO_IDS } from './accounts.ts'
import { daysAgo } from './time.ts'

/** A star marks the words that the service came up with. */
const WORDS = {
  prefix: ['家用', '厨下', '杭州', '母婴', '专业*', '靠谱*', '性价比高的*'],
  suffix: ['安装', '滤芯更换', '以旧换新', '推荐*', '怎么样*', '多少钱*'],
} as const

export function seedWordLibrary(store: Store): void {
  for (const kind of ['prefix', 'suffix'] as const) {
    for (const [index, word] of WORDS[kind].entries()) {
      const id = `${kind}-${index + 1}`
      store.affixes.set(id, {
        id,
        ownerId: DEMO_IDS.user,
        kind,
        word: word.replace('*', ''),
        source: word.endsWith('*') ? 'generated' : 'manual',
        createdAt: daysAgo(store, 50 - index),
      })
    }
  }
}
