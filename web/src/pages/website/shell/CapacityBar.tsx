import { Link } from 'react-router'
import type { WebsiteCapacity } from './website-status.ts'

const KB = 1024
const MB = KB * KB

export function CapacityBar({ capacity }: { capacity: WebsiteCapacity }) {
  const { usedBytes, maxBytes, overLimit, articleCount, productCount } = capacity
  const ratio = usedBytes / maxBytes
  // Any use shows at least a sliver.
  const fill = Math.min(100, Math.max(usedBytes > 0 ? 2 : 0, Math.round(ratio * 100)))
  const warning = ratio >= 0.75 ? 'warning' : 'plain'
  const breakdown = capacity.sectionBreakdown
    .slice(0, 4)
    .map(({ label, bytes }) => `${label} ${sizeText(bytes)}`)
    .join(' · ')
  const articlesWeigh =
    overLimit || capacity.largestSection === 'articles' || (articleCount > 0 && ratio >= 0.8)

  return (
    <div
      className="vyr-website-capacity"
      role="status"
      data-website-capacity
      data-state={overLimit ? 'danger' : warning}
    >
      <p className="num">
        容量 {sizeText(usedBytes)} / {sizeText(maxBytes)}
        {overLimit && '（已超限，请撤下资讯或精简内容）'} · 资讯 {articleCount} · 产品{' '}
        {productCount}
      </p>
      <progress className="vyr-progress" aria-label="官网容量" value={fill} max={100} />
      <div className="flex items-center justify-between gap-3">
        {breakdown && (
          <details>
            <summary>空间明细</summary>
            <div>
              <p>剩余可用：{sizeText(capacity.remainingBytes)}</p>
              <p>主要占用：{breakdown}</p>
              <p>保护策略：公开简介与产品超长文案自动软截断</p>
            </div>
          </details>
        )}
        {articlesWeigh && (
          <Link to="/generation/articles?state=website" data-website-capacity-unpublish>
            打开文章库批量撤下资讯
          </Link>
        )}
      </div>
    </div>
  )
}

function sizeText(bytes: number): string {
  if (bytes >= MB) return `${(bytes / MB).toFixed(2)} MB`
  return bytes >= KB ? `${(bytes / KB).toFixed(1)} KB` : `${bytes} B`
}
