import type { PromotionReceipt, PromotionStatus } from '../../../contracts/website/promotion.ts'
import { localTime } from '../../../domain/time/local-time.ts'
import { Card } from '../../../ui/layout/Card.tsx'
import { readabilityFailCount } from './readability.ts'

const PROMOTION_RECEIPT_STATUS_LABELS = new Map([
  ['running', '处理中'],
  ['succeeded', '已完成'],
  ['accepted', '已接收，验证中'],
  ['partial', '部分接受'],
  ['failed', '未完成'],
  ['unknown', '结果未确认'],
])

/** The latest check and the latest push of each kind. */
export function PromotionReceipts({ status }: { status: PromotionStatus }) {
  const { lastReadability, lastCheck } = status
  const boxes = [
    ['最近检测', lastReadability?.readability ? lastReadability : lastCheck, '暂无检测'],
    ['百度推送', status.lastBaiduPush, '暂无推送'],
    ['IndexNow推送', status.lastIndexNowPush, '暂无推送'],
  ] as const

  return (
    <Card className="vyr-figures">
      {boxes.map(([title, receipt, none]) => (
        <div
          key={title}
          className="vyr-stat wrap-anywhere"
          data-promotion-receipt={receipt?.kind ?? ''}
        >
          <span>{title}</span>
          <strong>{receipt ? summary(receipt) : none}</strong>
          {receipt && (
            <>
              <span>{receipt.message}</span>
              {receipt.stale && (
                <p className="cap text-warning">配置或官网已变化，这是此前的结果。</p>
              )}
              <small className="num">{localTime(receipt.completedAt || receipt.createdAt)}</small>
            </>
          )}
        </div>
      ))}
    </Card>
  )
}

function summary(receipt: PromotionReceipt): string {
  const { kind, status, readability } = receipt
  if (kind === 'readability' && readability) {
    return status === 'running' ? '体检进行中' : `体检 ${readabilityFailCount(readability)} 项异常`
  }
  if (kind === 'check' && status !== 'running') {
    const verdict = (ok: boolean) => (ok ? '正常' : '未通过')
    return `Sitemap ${verdict(receipt.sitemapOk)} · Robots ${verdict(receipt.robotsOk)}`
  }
  const label = PROMOTION_RECEIPT_STATUS_LABELS.get(status) ?? status
  return `${label} · ${receipt.acceptedCount ?? receipt.urlCount} 条`
}
