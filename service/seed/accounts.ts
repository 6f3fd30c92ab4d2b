import type { Account } from '../families/accounts/accounts.ts'
import { walletKey, type Asset } from '../families/funds/money.ts'
import type { Store } from '../store.ts'
import { daysAgo, inDays } from './time.ts'

/** Opens every account of the demo. */
export const DEMO_PASSWORD = 'vyr-demo'

/** Ids stay the same with every start: a desktop client files what it keeps under them. */
export const DEMO_IDS = {
  platform: '5e0c1f6a-7b1d-4c52-9a41-0d6f3b8e2a01',
  agent: '5e0c1f6a-7b1d-4c52-9a41-0d6f3b8e2a02',
  partner: '5e0c1f6a-7b1d-4c52-9a41-0d6f3b8e2a03',
  user: '5e0c1f6a-7b1d-4c52-9a41-0d6f3b8e2a04',
  client: '5e0c1f6a-7b1d-4c52-9a41-0d6f3b8e2a05',
  shop: '5e0c1f6a-7b1d-4c52-9a41-0d6f3b8e2a06',
}

export function seedAccounts(store: Store): void {
  const { platform, agent, partner, user, client, shop } = DEMO_IDS

  const add = (
    account: Omit<Account, 'password' | 'status' | 'createdAt' | 'expiresAt'>,
    [createdDaysAgo, daysLeft]: [number, number],
  ) =>
    store.accounts.set(account.id, {
      ...account,
      password: DEMO_PASSWORD,
      status: 'active',
      createdAt: daysAgo(store, createdDaysAgo),
      expiresAt: inDays(store, daysLeft),
    })
  const deposit = (accountId: string, asset: Asset, yuan: number, held = 0) =>
    store.wallets.set(walletKey(accountId, asset), {
      balanceCents: Math.round(yuan * 100),
      heldCents: Math.round(held * 100),
      version: 1,
    })

  add(
    { id: platform, username: 'platform', role: 'platform', displayName: '平台运营' },
    [900, 3650],
  )

  add(
    {
      id: agent,
      username: 'agent',
      role: 'agent',
      displayName: '华东数字营销',
      phone: '13800000002',
      maxUsers: 0,
      allowPartner: true,
      officialMediaEnabled: true,
      independentModel: true,
    },
    [610, 485],
  )
  deposit(agent, 'credit', 86_400)
  deposit(agent, 'media', 25_300.5)

  add(
    {
      id: partner,
      username: 'partner',
      role: 'partner',
      displayName: '杭州渠道合伙人',
      phone: '13800000003',
      agentId: agent,
      maxUsers: 20,
      officialMediaEnabled: true,
      independentModel: false,
    },
    [402, 328],
  )
  deposit(partner, 'credit', 12_800)
  deposit(partner, 'media', 4_200)

  add(
    {
      id: user,
      username: 'user',
      role: 'user',
      displayName: '示例净水',
      phone: '13800000004',
      agentId: agent,
      partnerId: partner,
      defaultClientId: client,
      allowWebsite: true,
      officialMediaEnabled: true,
    },
    [147, 218],
  )
  deposit(user, 'credit', 3_268, 30)
  deposit(user, 'media', 1_580.5, 260)

  add(
    {
      id: client,
      username: 'client',
      role: 'client',
      displayName: '示例净水 · 市场部',
      agentId: agent,
      partnerId: partner,
      webAccountId: user,
      platformAccountLimit: 3,
    },
    [147, 218],
  )

  add(
    {
      id: shop,
      username: 'shop',
      role: 'user',
      displayName: '示例净水滨江门店',
      phone: '13800000006',
      agentId: agent,
      allowWebsite: false,
      officialMediaEnabled: false,
    },
    [33, 12],
  )
  deposit(shop, 'credit', 96)
}
