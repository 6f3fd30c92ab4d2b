import type { PlatformKey } from '#bridge/platforms.ts'
import type { PlatformAccount } from '../families/publishing/platform-accounts.ts'
import type { Store } from '../store.ts'
import { DEMO_IDS } from './accounts.ts'
import { daysAgo, minutesAgo } from './time.ts'

const ACCOUNTS: [platformKey: PlatformKey, accountName: string, publishedMinutesAgo?: number][] = [
  ['baijiahao', '示例净水', 190],
  ['toutiao', '示例净水', 1_460],
  ['dayu', '示例净水官方号', 4_300],
  ['sohu', '净水知识库'],
  ['wechat_mp', '示例净水服务号', 2_900],
  ['zhihu', '示例净水官方', 72],
  ['xiaohongshu', '净水小课堂', 620],
  ['ctrip', '示例净水'],
  ['bilibili', '净水实验室', 10_200],
  ['netease', '示例净水', 5_800],
  ['csdn', '示例净水研发'],
  ['douyin', '示例净水旗舰店', 1_520],
]

/** The accounts of the marketing department, bound on a computer that isn't this one. */
export function seedPlatformAccounts(store: Store): void {
  const deviceId = '7d1f0c52-3b64-4a8e-8f19-c5e2a6d40b11'
  store.devices.set(deviceId, {
    id: deviceId,
    secret: 'demo-computer-in-the-marketing-department-1',
    name: 'SHILI-MARKETING-01',
    status: 'active',
    accountId: DEMO_IDS.client,
    lastSeenAt: minutesAgo(store, 26),
  })

  for (const [index, [platformKey, accountName, published]] of ACCOUNTS.entries()) {
    const account: PlatformAccount = {
      id: `demo-row-${platformKey}`,
      ownerId: DEMO_IDS.client,
      deviceId,
      platformKey,
      accountId: `demo-account-${platformKey}`,
      accountName,
      status: 'active',
      boundAt: daysAgo(store, 120 - index * 7),
      updatedAt: daysAgo(store, 3),
      lastPublished: published === undefined ? '' : minutesAgo(store, published),
      publishQuotaUsed: published !== undefined && published < 1_440 ? 1 : 0,
      publishQuotaTotal: 10,
      qualificationState: published === undefined ? 'unknown' : 'clear',
      qualificationCode: '',
      qualificationAt: published === undefined ? '' : minutesAgo(store, published),
    }
    if (platformKey === 'csdn') account.status = 'expired'
    if (platformKey === 'sohu') {
      account.qualificationState = 'blocked'
      account.qualificationCode = 'SH_REALNAME_REQUIRED'
      account.qualificationAt = daysAgo(store, 2)
    }
    store.platformAccounts.set(account.id, account)
  }
}
