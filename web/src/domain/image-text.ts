/** Image-text works: picture cards that the service generates from a topic. */

export const IMAGE_TEXT_TEMPLATE_LABELS = { science: '科普图', 'multi-grid': '多宫格' } as const
export type ImageTextTemplate = keyof typeof IMAGE_TEXT_TEMPLATE_LABELS

export const IMAGE_TEXT_TEMPLATE_HINTS: Readonly<Record<ImageTextTemplate, string>> = {
  science: '一张底图合成一幅成品：大标题 + 最多 5 条要点排字，适合知识科普。',
  'multi-grid': '2×2 四格拼版成品：每格可配一句短文案（可留空），适合清单与对比。',
}

export const IMAGE_TEXT_STATUS_LABELS = {
  queued: '排队中',
  running: '生成中',
  reconciling: '对账中',
  succeeded: '已完成',
  partial: '部分成功',
  failed: '生成失败',
  review_rejected: '审核未通过',
} as const
export type ImageTextStatus = keyof typeof IMAGE_TEXT_STATUS_LABELS

/** What an outcome means for the credits of the order. */
export const IMAGE_TEXT_GENERATION_NOTES: Readonly<Partial<Record<ImageTextStatus, string>>> = {
  reconciling: '供应商响应超时，正在核对结果，确认前不会扣费',
  review_rejected: '内容未通过供应商审核，本次不扣费',
  failed: '本次生成失败，预扣算力已全部退回',
  partial: '成功的图已结算，失败的图预扣已退回',
}

/** One image of a generation. */
export const IMAGE_TEXT_ITEM_STATUS_LABELS = {
  pending: '等待中',
  running: '生成中',
  reconciling: '对账中',
  succeeded: '成功',
  failed: '失败',
  review_rejected: '审核未通过',
} as const
export type ImageTextItemStatus = keyof typeof IMAGE_TEXT_ITEM_STATUS_LABELS

export const IMAGE_TEXT_ITEM_NOTES: Readonly<Partial<Record<ImageTextItemStatus, string>>> = {
  reconciling: '供应商响应超时，正在核对结果，确认前不会扣费',
  review_rejected: '内容未通过供应商审核，本张不扣费',
  failed: '本张预扣算力已退回',
}

export const IMAGE_TEXT_FAILURE_LABELS = {
  supplier_rejected: '供应商审核拒单',
  supplier_error: '供应商生成失败',
  timeout: '供应商响应超时',
  download_failed: '图片下载失败',
  compose_failed: '合成失败',
} as const

/** Longest texts in characters; a science card has a title and points, a grid has captions. */
export const IMAGE_TEXT_TOPIC_MAX = 2000
export const IMAGE_TEXT_TITLE_MAX = 16
export const IMAGE_TEXT_POINT_MAX = 24
export const IMAGE_TEXT_CAPTION_MAX = 10

export const IMAGE_TEXT_POINTS_MAX = 5
export const IMAGE_TEXT_GRID_CELLS = 4
/** Images of one science order. A grid is always a single image. */
export const IMAGE_TEXT_MAX_IMAGES = 4

export function imageTextCost(count: number, unitCost: number): number {
  return Math.max(0, Math.floor(count)) * unitCost
}

/** Whether a generation may still change by itself. */
export function isImageTextActive(status: ImageTextStatus): boolean {
  return status === 'queued' || status === 'running' || status === 'reconciling'
}
