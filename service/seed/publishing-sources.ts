import type { Store } from '../store.ts'
import { DEMO_IDS } from './accounts.ts'
import { daysAgo } from './time.ts'

/** Keys by which clients of other accounts may work for the branch store. */
export const DEMO_KEYS = {
  article: 'vyrak_demo-branch-store-articles',
  monitor: 'vyrmk_demo-branch-store-monitoring',
}

export function seedPublishingSources(store: Store): void {
  for (const kind of ['article', 'monitor'] as const) {
    store.apiKeys.set(DEMO_KEYS[kind], {
      id: `demo-key-${kind}`,
      ownerId: DEMO_IDS.shop,
      kind,
      name: '滨江门店',
      status: 'active',
      createdAt: daysAgo(store, 20),
      lastUsedAt: '',
      expiresAt: '',
    })
  }
  store.companyPlaces.set(DEMO_IDS.user, {
    name: '示例净水科技有限公司',
    address: '杭州市滨江区示例路 88 号',
  })
}
