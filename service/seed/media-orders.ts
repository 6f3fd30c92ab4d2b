import { articlesOf } from '../families/content/articles.ts'
import { moveMoney, walletKey } from '../families/funds/money.ts'
import type {
  DeliveryState,
  OrderItem,
  SupplierCommand,
} from '../families/official-media/media-records.ts'
import { articleReply } from '../families/official-media/media-replies.ts'
import { advanceItem, placeOrder, type ItemAction } from '../families/official-media/order-life.ts'
import type { Store } from '../store.ts'
import { DEMO_IDS } from './accounts.ts'
import { daysAgo, minutesAgo } from './time.ts'

/** What has been done to an item, by how it stands now. */
const STORIES = {
  waiting: [],
  begun: ['start'],
  cooling: ['start'],
  urged: ['start'],
  published: ['start', 'complete'],
  rejected: ['start', 'reject'],
  cancelled: ['cancel'],
  refunded: ['start', 'complete', 'refund'],
} satisfies Record<string, ItemAction[]>
type Story = keyof typeof STORIES

const REASONS: Record<ItemAction, string> = {
  start: '稿件已交编辑',
  complete: '链接已核验',
  reject: '编辑认为广告色彩过重，建议删去联系方式后重投',
  cancel: '改投其他媒体',
  refund: '发布后被媒体撤下',
}

/** Oldest first: days ago, and each item's medium, price in yuan and story. */
const ORDERS: [days: number, items: [medium: number, yuan: number, story: Story][]][] = [
  [
    38,
    [
      [61, 55, 'published'],
      [62, 23.5, 'published'],
      [63, 140, 'published'],
    ],
  ],
  [
    33,
    [
      [16, 55, 'published'],
      [18, 140, 'refunded'],
    ],
  ],
  [
    27,
    [
      [64, 42.5, 'rejected'],
      [65, 73.5, 'published'],
      [66, 280, 'published'],
    ],
  ],
  [
    22,
    [
      [2, 113.5, 'published'],
      [4, 205, 'cancelled'],
    ],
  ],
  [
    17,
    [
      [67, 19, 'published'],
      [68, 90.5, 'published'],
      [69, 72, 'rejected'],
    ],
  ],
  [
    12,
    [
      [19, 42.5, 'published'],
      [23, 90.5, 'published'],
      [24, 72, 'published'],
    ],
  ],
  [
    6,
    [
      [70, 168, 'published'],
      [71, 29.5, 'cancelled'],
      [72, 65, 'published'],
    ],
  ],
  [
    2,
    [
      [74, 62, 'urged'],
      [75, 52.5, 'cooling'],
      [73, 28, 'begun'],
    ],
  ],
  [
    0.1,
    [
      [77, 58.5, 'waiting'],
      [81, 30, 'waiting'],
      [85, 29, 'waiting'],
    ],
  ],
]

/** By medium: deliveries that have gone a way which the stand-in's own supplier never takes. */
const TROUBLED_DELIVERIES: Record<string, DeliveryState> = {
  'medium-62': 'refund_refused',
  'medium-65': 'refund_requested',
  'medium-73': 'unknown',
  'medium-81': 'retry',
  'medium-85': 'blocked',
}

/** The brand's placements, and with them how its media wallet came to hold what it does. */
export function seedMediaOrders(store: Store): void {
  const { user: userId, platform } = DEMO_IDS
  const articles = articlesOf(store, userId)
  openWallet(store)

  for (const [index, [days, lines]] of ORDERS.entries()) {
    const order = {
      id: `order-${1001 + index}`,
      userId,
      quoteId: `quote-${1001 + index}`,
      article: articleReply(articles[ORDERS.length - index]!),
      remark: index % 2 ? '请发在家居频道，保留文中的检测数据' : '',
      sourceUrl: '',
      createdAt: daysAgo(store, days),
    }
    const items = placeOrder(
      store,
      order,
      lines.map(([number, yuan]) => {
        const medium = store.officialMedia.catalogue.get(`medium-${number}`)!
        return { medium, cents: yuan * 100, placement: medium.placements[0]?.key }
      }),
    )
    let hours = 0
    for (const [place, item] of items.entries()) {
      const story = lines[place]![2]
      // Without a due time they stay as they are, however long the demo runs.
      const isDelivered = item.delivery && story !== 'waiting' && story !== 'cancelled'
      item.delivery = isDelivered ? { state: 'accepted' } : undefined
      for (const action of STORIES[story]) {
        hours += 3
        advanceItem(store, item, action, {
          actorId: action === 'cancel' ? userId : platform,
          reason: REASONS[action],
          at: daysAgo(store, days - hours / 24),
          publishedUrl: `https://news.example/articles/${item.id}`,
        })
      }
      const trouble = TROUBLED_DELIVERIES[item.mediaId]
      if (trouble) item.delivery = { state: trouble }
      item.commands = commandsOf(store, story)
    }
  }

  const legacy = { userId, createdAt: daysAgo(store, 120) }
  store.officialMedia.legacyItems.push(
    {
      ...legacy,
      id: 'legacy-1',
      title: '示例净水发布新一代反渗透滤芯',
      mediaName: '演示资讯网',
      amount: '80.00',
    },
    {
      ...legacy,
      id: 'legacy-2',
      title: '家用净水器选购指南',
      mediaName: '演示家居号',
      amount: null,
    },
  )
}

/** Begins the wallet anew with just so much that the orders leave what it was seeded with. */
function openWallet(store: Store): void {
  const key = walletKey(DEMO_IDS.user, 'media')
  const { balanceCents, heldCents } = store.wallets.get(key)!
  const spentCents = ORDERS.flatMap(([, lines]) => lines)
    .filter(([, , story]) => story === 'published')
    .reduce((sum, [, yuan]) => sum + yuan * 100, 0)
  store.wallets.delete(key)
  const openings = [
    [60, 'grant', '新客户体验金', 20_000],
    [55, 'deduct', '体验金到期收回', -5_000],
    [45, 'transfer', '杭州渠道合伙人划拨', balanceCents + heldCents + spentCents - 15_000],
  ] as const
  for (const [days, type, reason, cents] of openings) {
    moveMoney(store, DEMO_IDS.user, 'media', {
      type,
      reason,
      cents,
      createdAt: daysAgo(store, days),
    })
  }
}

function commandsOf(store: Store, story: Story): OrderItem['commands'] {
  const urge: SupplierCommand = {
    action: 'urge',
    state: 'accepted',
    attempts: 1,
    reason: '',
    lastError: '',
    nextAttemptAt: '',
    updatedAt: minutesAgo(store, 60),
  }
  if (story === 'cooling') return [urge]
  if (story !== 'urged') return []
  return [
    { ...urge, attempts: 2, reason: '活动本周五开始' },
    {
      ...urge,
      action: 'withdraw',
      state: 'rejected',
      reason: '档期有变',
      lastError: '编辑已在处理',
    },
  ]
}
