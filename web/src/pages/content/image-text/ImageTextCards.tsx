import type {
  ImageTextAmounts,
  ImageTextGeneration,
  ImageTextItem,
} from '../../../contracts/content/image-text.ts'
import {
  IMAGE_TEXT_FAILURE_LABELS,
  IMAGE_TEXT_GENERATION_NOTES,
  IMAGE_TEXT_ITEM_NOTES,
  IMAGE_TEXT_ITEM_STATUS_LABELS,
  IMAGE_TEXT_STATUS_LABELS,
  isImageTextActive,
  type ImageTextItemStatus,
  type ImageTextStatus,
} from '../../../domain/image-text.ts'
import { localTime } from '../../../domain/time/local-time.ts'
import { Picture } from '../../../ui/files/Picture.tsx'
import { Icon } from '../../../ui/Icon.tsx'
import { Chip, type Tone } from '../../../ui/status/Chip.tsx'
import { Note } from '../../../ui/status/Note.tsx'
import { albumImageUrl, type AlbumImageUrls } from './album-image-urls.ts'

const TONES: Record<ImageTextStatus | ImageTextItemStatus, Tone> = {
  queued: 'neutral',
  pending: 'neutral',
  running: 'running',
  reconciling: 'warning',
  succeeded: 'success',
  partial: 'info',
  failed: 'danger',
  review_rejected: 'danger',
}

export const IMAGE_GRID = 'grid grid-cols-[repeat(auto-fill,minmax(196px,1fr))] gap-4'

export function ImageTextStatusBadge({ status }: { status: ImageTextStatus }) {
  return <Chip tone={TONES[status]}>{IMAGE_TEXT_STATUS_LABELS[status]}</Chip>
}

export function amountsLine({ reserved, settled, refunded }: ImageTextAmounts): string {
  return `预扣 ${reserved} · 结算 ${settled} · 退回 ${refunded} 算力`
}

interface ImageTextTileProps {
  url: string | undefined
  status: ImageTextStatus | ImageTextItemStatus
  label: string
  /** Says that the image was generated. */
  badge: boolean
  compact: boolean
}

export function ImageTextTile({ url, status, label, badge, compact }: ImageTextTileProps) {
  const isMissing = status === 'failed' || status === 'review_rejected'
  const isMade = status === 'succeeded' || status === 'partial'
  return (
    <div className="relative">
      {url ? (
        <Picture src={url} alt={label} className="aspect-3/4" />
      ) : (
        <span className="vyr-picture aspect-3/4">
          <Icon name="image" size={20} />
          {isMissing && <small>未生成图片</small>}
          {!isMissing && !isMade && <small>正在生成</small>}
          {isMade && <small>{compact ? '图片加载中' : '图片地址待解析'}</small>}
          {isMade && !compact && <small>（作品图已存入企业相册）</small>}
        </span>
      )}
      {badge && <Chip className="absolute bottom-2 left-2 bg-card">AI 生成</Chip>}
    </div>
  )
}

interface ImageViewProps {
  urls: AlbumImageUrls
  compact: boolean
}

export function ImageTextItems({
  items,
  ...view
}: ImageViewProps & { items: readonly ImageTextItem[] }) {
  return (
    <div className={IMAGE_GRID}>
      {items.map((item) => (
        <ImageTextItemCard key={item.index} item={item} {...view} />
      ))}
    </div>
  )
}

function ImageTextItemCard({ item, urls, compact }: ImageViewProps & { item: ImageTextItem }) {
  const { status, failureKind, explicitLabel, implicitLabel, supplierReceiptId } = item
  const name = `第 ${item.index + 1} 张`
  const note = IMAGE_TEXT_ITEM_NOTES[status]
  const time = localTime(implicitLabel?.generatedAt)
  const receipt = compact
    ? [time && `生成时间：${time}`]
    : [
        amountsLine(item),
        supplierReceiptId && `供应商回执 ${supplierReceiptId}`,
        implicitLabel && `隐式标识：${implicitLabel.model}${time && ` · ${time}`}`,
      ]

  return (
    <div className="cap grid grid-cols-1 content-start gap-1 wrap-anywhere">
      <ImageTextTile
        url={albumImageUrl(urls, item.composedImageId) ?? albumImageUrl(urls, item.rawImageId)}
        status={status}
        label={name}
        badge={status === 'succeeded' && explicitLabel}
        compact={compact}
      />
      <div className="vyr-actions mt-1 justify-between">
        <b className="dense">{name}</b>
        <Chip tone={TONES[status]}>{IMAGE_TEXT_ITEM_STATUS_LABELS[status]}</Chip>
      </div>
      {failureKind && <p className="text-danger">{IMAGE_TEXT_FAILURE_LABELS[failureKind]}</p>}
      {note && <p className="soft">{note}</p>}
      {receipt.filter(Boolean).map((line) => (
        <p key={line} className="muted">
          {line}
        </p>
      ))}
      {status === 'succeeded' && !explicitLabel && (
        <p className="text-warning">显式标识未在位（异常，请反馈）</p>
      )}
    </div>
  )
}

export function ImageTextGenerationCard({
  generation,
  ...view
}: ImageViewProps & { generation: ImageTextGeneration }) {
  const { status, items, unitPrice } = generation
  const note = IMAGE_TEXT_GENERATION_NOTES[status]
  return (
    <div className="grid gap-3">
      <div className="vyr-actions">
        <ImageTextStatusBadge status={status} />
        <span>{progressLine(generation)}</span>
        {!view.compact && (
          <span className="cap muted ml-auto">{`${amountsLine(generation)}（单价 ${unitPrice}/张，建单冻结）`}</span>
        )}
      </div>
      {note && (
        <Note role="status" tone={TONES[status] === 'danger' ? 'danger' : 'neutral'}>
          {note}
        </Note>
      )}
      <ImageTextItems items={items} {...view} />
    </div>
  )
}

function progressLine({ status, items, imageCount }: ImageTextGeneration): string {
  const done = items.filter((item) => item.status === 'succeeded').length
  if (status === 'reconciling') return '正在核对结果…'
  return isImageTextActive(status)
    ? `已成功 ${done}/${imageCount} 张，生成进行中…`
    : `共 ${imageCount} 张，成功 ${done} 张`
}
