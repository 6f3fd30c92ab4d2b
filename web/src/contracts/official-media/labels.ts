/*
 * Holds the closed sets of names that media replies are checked against, along with the texts,
 * tones and progress they are shown with. The types are taken from the tables, so a new entry
 * widens the type and the checks that use the table in one step.
 */
import { readKey } from './fields.ts'

export const MEDIA_CATEGORIES = {
  news: { label: '新闻媒体', tone: 'cyan' },
  wemedia: { label: '自媒体', tone: 'violet' },
  overseas: { label: '海外媒体', tone: 'emerald' },
} as const
export type MediaCategory = keyof typeof MEDIA_CATEGORIES

/**
 * Hands back the value narrowed to a key: 'news' passes, while 'all' throws.
 */
export function checkMediaCategory(value: unknown): MediaCategory {
  return readKey(value, MEDIA_CATEGORIES, '媒体分类无效')
}

/** The places and forms in which one medium may carry an article, each at its own price. */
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

/**
 * A bare list, since the text shown for a tier comes with the reply as its badge.
 */
export const VERIFICATION_TIERS = ['official', 'portal', 'subaccount', 'general', 'risk'] as const
export type VerificationTier = (typeof VERIFICATION_TIERS)[number]

/**
 * Progress climbs 20, 65, 100 on the way to publication; the three other ends have 0.
 */
export const MEDIA_ITEM_STATES = {
  pending_review: { label: '待人工处理', tone: 'warning', progress: 20 },
  processing: { label: '人工处理中', tone: 'info', progress: 65 },
  published: { label: '已发布', tone: 'success', progress: 100 },
  rejected: { label: '已拒稿', tone: 'danger', progress: 0 },
  cancelled: { label: '已取消', tone: 'danger', progress: 0 },
  refunded: { label: '已退款', tone: 'warning', progress: 0 },
} as const
export type MediaItemState = keyof typeof MEDIA_ITEM_STATES

export const ITEM_ACTION_LABELS = {
  start: '开始处理',
  complete: '确认发布并结算',
  reject: '拒稿并释放额度',
  cancel: '取消并释放额度',
  refund: '全额退款',
}
export type ItemAction = keyof typeof ITEM_ACTION_LABELS

export const SUPPLIER_COMMAND_LABELS = {
  withdraw: '申请撤稿',
  urge: '催稿',
  refund: '申请供应商退款',
}
export type SupplierCommandAction = keyof typeof SUPPLIER_COMMAND_LABELS

/**
 * `unknown` is a state of its own: the outcome is still to be checked, so it counts neither as
 * accepted nor as rejected.
 */
export const SUPPLIER_COMMAND_STATE_LABELS = {
  pending: '待发送供应商',
  unknown: '供应商结果待核对',
  accepted: '供应商已受理',
  rejected: '供应商已拒绝',
}

/** Media in one placement order. */
export const MAX_ORDER_MEDIA = 20
