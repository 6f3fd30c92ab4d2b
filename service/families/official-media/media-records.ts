import { Refusal } from '../../http.ts'

export const CATEGORIES = ['news', 'wemedia', 'overseas'] as const
type Category = (typeof CATEGORIES)[number]

export const PLACEMENT_LABELS = {
  headline: '头条',
  normal: '普条',
  direct: '直发',
  forward: '转发',
  task: '任务',
  image_note: '图文笔记',
  video_note: '视频笔记',
}
export type PlacementKey = keyof typeof PLACEMENT_LABELS

/** Replies must have every one of these members. */
export const EMPTY_PROFILE = {
  channels: [] as string[],
  ai: [] as string[],
  portal: '',
  inclusion: '',
  link: '',
  contact: '',
  weekend: '',
  certified: '',
  pcWeight: 0,
  mobileWeight: 0,
  publishRate: null as number | null,
  publishMinutes: null as number | null,
  fans: 0,
  reading: 0,
  deadline: '',
  vFlag: 0,
  official: '',
}
type Profile = typeof EMPTY_PROFILE

/** A medium as a price list or the supplier describes it. */
export interface Offer {
  /** The supplier's number; empty for a medium that the platform entered and fulfils by hand. */
  externalId: string
  category: Category
  name: string
  platform: string
  area: string
  purchaseCents: number
  /** What each placement costs the platform. The medium's markup comes on top of each. */
  placements: { key: PlacementKey; purchaseCents: number }[]
  remark: string
  caseLink: string
  entranceLink: string
  profile: Profile
  verification?: { tier: string; rank: number; badge: string; domain?: string; flags?: string[] }
}

export interface Medium extends Offer {
  id: string
  markupCents: number
  enabled: boolean
  version: number
  createdAt: string
  updatedAt: string
}

interface QuotedMedium {
  mediaId: string
  version: number
  cents: number
  placement?: PlacementKey
}

export interface Quote {
  id: string
  userId: string
  articleId: string
  articleUpdatedAt: string
  media: QuotedMedium[]
  expiresAt: string
  isUsed: boolean
}

export interface Order {
  id: string
  userId: string
  quoteId: string
  /** The article as it was submitted. */
  article: { title: string }
  remark: string
  sourceUrl: string
  createdAt: string
  events: {
    id: string
    itemId: string
    actorId: string
    action: string
    reason: string
    createdAt: string
  }[]
}

export type ItemState =
  | 'pending_review'
  | 'processing'
  | 'published'
  | 'rejected'
  | 'cancelled'
  | 'refunded'

export interface SupplierCommand {
  action: 'withdraw' | 'urge' | 'refund'
  state: 'pending' | 'unknown' | 'accepted' | 'rejected'
  attempts: number
  reason: string
  lastError: string
  /** When the supplier will answer a pending one; else empty. */
  nextAttemptAt: string
  updatedAt: string
}

export type DeliveryState =
  | 'queued'
  | 'retry'
  | 'unknown'
  | 'blocked'
  | 'accepted'
  | 'published'
  | 'rejected'
  | 'withdrawn'
  | 'refund_requested'
  | 'refund_refused'

export interface OrderItem {
  id: string
  order: Order
  category: Category
  mediaId: string
  mediaName: string
  placement?: PlacementKey
  cents: number
  state: ItemState
  version: number
  publishedUrl: string
  publishedAt: string
  reason: string
  updatedAt: string
  /** Only where the supplier delivers. It takes its next step at `dueAt`, if there is one. */
  delivery?: {
    state: DeliveryState
    dueAt?: number
  }
  commands: SupplierCommand[]
}

/** Everything about placements with official media. */
export class OfficialMedia {
  readonly catalogue = new Map<string, Medium>()
  readonly quotes = new Map<string, Quote>()
  /** Oldest first. */
  readonly items: OrderItem[] = []
  /** Demonstration orders from before there was a supplier. */
  readonly legacyItems: {
    id: string
    userId: string
    title: string
    mediaName: string
    amount: string | null
    createdAt: string
  }[] = []
  readonly settings = {
    enabled: false,
    secretId: '',
    secretKey: '',
    apiBaseUrl: '',
    version: 0,
    updatedAt: '',
  }
  /** The other side: what the supplier lists, when it last changed that, and what it has dropped. */
  readonly supplier = {
    offers: [] as (Offer & { changedAt: string })[],
    delisted: [] as string[],
    balance: '0',
  }

  get isSupplierReady(): boolean {
    const { secretKey, apiBaseUrl } = this.settings
    return secretKey !== '' && apiBaseUrl !== ''
  }

  assertSupplierReady(): void {
    if (!this.isSupplierReady) {
      throw new Refusal(503, '媒体供应商尚未接入', 'MEDIA_PROVIDER_UNAVAILABLE')
    }
  }
}
