import type { Store } from '../store.ts'
import { DEMO_IDS } from './accounts.ts'
import { daysAgo } from './time.ts'

const HOLDERS = [
  '市场部电脑',
  '西湖门店',
  '萧山门店',
  '余杭门店',
  '展会笔记本',
  '代运营团队',
  '售后值班电脑',
]

/** The brand's keys of both kinds: in use, never used, disabled and expired. */
export function seedApiKeys(store: Store): void {
  for (const [kind, prefix] of [
    ['article', 'vyrak_'],
    ['monitor', 'vyrmk_'],
  ] as const) {
    for (const [index, name] of HOLDERS.entries()) {
      store.apiKeys.set(`${prefix}demo0${index}-of-the-water-brand`, {
        id: `demo-${kind}-key-${index}`,
        ownerId: DEMO_IDS.user,
        kind,
        name,
        status: index % 3 === 2 ? 'disabled' : 'active',
        createdAt: daysAgo(store, 90 - index * 10),
        lastUsedAt: index % 2 === 0 ? daysAgo(store, 7 - index) : '',
        expiresAt: { 1: daysAgo(store, -180), 4: daysAgo(store, 2) }[index] ?? '',
      })
    }
  }
}
