import {
  addDomainRequest,
  bindDomain,
  type DomainRequest,
} from '../families/website/domain-requests.ts'
import { PLATFORM_DOMAIN_SUFFIX } from '../families/website/website-status.ts'
import type { Store } from '../store.ts'
import { DEMO_IDS } from './accounts.ts'
import { seededId } from './organisation.ts'
import { daysAgo } from './time.ts'

/** A name without a dot is a prefix below the platform's domain. */
type Wish = [days: number, name: string, DomainRequest['status'], adminNote?: string]

const BOUND = '已绑定 Nginx，HTTPS 证书已签发'
const UNRESOLVED = '域名尚未解析到平台，请添加 CNAME 记录后重新申请'

/** By account, oldest first. Who has an open request can't make another, so `bakery` has none. */
const WISHES: [userId: string, Wish[]][] = [
  [
    DEMO_IDS.user,
    [
      [80, 'shili-water', 'completed'],
      [62, 'shili-water.example', 'rejected', UNRESOLVED],
      [60, 'www.shili-water.example', 'completed', BOUND],
      [3, 'shop.shili-water.example', 'processing', '证书申请中，预计一个工作日'],
      [1, 'www.shili-jingshui.example', 'pending'],
    ],
  ],
  [
    seededId('agent-south'),
    [
      [45, 'login.huanan.example', 'completed', BOUND],
      [2, 'console.huanan.example', 'pending'],
    ],
  ],
  [seededId('agent-north'), [[70, 'login.huabei.example', 'rejected', '域名未备案']]],
  ...['chain', 'dental-care', 'pet-food', 'fitness', 'optics', 'silk'].map(
    (name, index): [string, Wish[]] => [
      seededId(name),
      [
        [50 - index * 5, name, 'completed'],
        [21 - index * 2, `${name}.example`, 'rejected', UNRESOLVED],
        [
          10.2 - index * 2,
          `www.${name}.example`,
          (['completed', 'processing', 'pending'] as const)[index % 3]!,
        ],
      ],
    ],
  ),
]

export function seedDomainRequests(store: Store): void {
  for (const [userId, wishes] of WISHES) {
    for (const [days, name, status, adminNote = ''] of wishes) {
      const platformSubdomain = !name.includes('.')
      const request = addDomainRequest(store, {
        userId,
        domain: platformSubdomain ? `${name}.${PLATFORM_DOMAIN_SUFFIX}` : name,
        requestType: store.accounts.get(userId)?.role === 'agent' ? 'agent_login' : 'website',
        platformSubdomain,
        status,
        active: status !== 'rejected',
        requestNote: platformSubdomain ? '' : '已添加 CNAME 解析，请协助绑定并配置 HTTPS',
        adminNote,
        createdAt: daysAgo(store, days),
      })
      if (status === 'completed') bindDomain(store, request)
    }
  }
}
