import type { PublishingScriptsHealth, UpdateSnapshot } from '#bridge/update-channel.ts'
import { formatBeijingTime } from '../../domain/time/beijing-time.ts'
import { platformDisplayName } from '../../domain/platform-catalogue.ts'
import { DownloadRecordView } from './DownloadRecordView.tsx'
import type { UpdateView } from './update-status.ts'

interface UpdateDetailsProps {
  snapshot: UpdateSnapshot
  view: UpdateView
}

/** What support needs to find out why an update didn't come or came twice. */
export function UpdateDetails({ snapshot, view }: UpdateDetailsProps) {
  const { download, downloadHistory, publishingScripts } = snapshot
  const builds = [
    view.installed.publishedFull && `发布时间：${view.installed.publishedFull}（北京时间）`,
    view.installed.revision && `当前构建：${view.installed.revision}`,
    view.latest?.revision && `最新构建：${view.latest.revision}`,
  ].filter(Boolean)
  if (!builds.length && !download && !downloadHistory.length && !publishingScripts) return null
  return (
    <details className="vyr-update-details">
      <summary>技术详情（研发诊断）</summary>
      {builds.map((line) => (
        <p key={line}>{line}</p>
      ))}
      {download && (
        <section>
          <h4>本次下载明细</h4>
          <DownloadRecordView record={download} />
        </section>
      )}
      {downloadHistory.length > 0 && (
        <details>
          <summary>最近下载记录（本机保存最近 1024 次，显示最近 20 次）</summary>
          {downloadHistory.map((record) => (
            <DownloadRecordView key={record.id} record={record} />
          ))}
        </details>
      )}
      {publishingScripts && <Scripts scripts={publishingScripts} />}
    </details>
  )
}

function Scripts({ scripts }: { scripts: PublishingScriptsHealth }) {
  const checkedAt = formatBeijingTime(scripts.lastRefreshAt)
  return (
    <section>
      <p>发布脚本自动静默更新，以下为后续任务可使用的本地版本；执行中的任务保留各自绑定版本。</p>
      <p>
        {describeScripts(scripts)}
        {checkedAt && ` · 最近检查 ${checkedAt}`}
      </p>
      <ul>
        {scripts.packs.map((pack) => (
          <li key={pack.platformKey}>
            <b>{platformDisplayName(pack.platformKey)}</b>{' '}
            {pack.source === 'pack' ? `热更新 v${pack.sequence}` : '内置'} · 契约 {pack.contract}
            {pack.source === 'pack' && (
              <span title={pack.sha256}>
                {` · ${formatBeijingTime(pack.createdAt)} · ${pack.sha256?.slice(0, 12)}`}
              </span>
            )}
          </li>
        ))}
      </ul>
    </section>
  )
}

function describeScripts({ blocked, enabled, lastRefreshStatus }: PublishingScriptsHealth): string {
  if (blocked) return '脚本缓存校验未通过，当前使用内置版本'
  if (!enabled) return '当前使用内置版本'
  if (lastRefreshStatus === 'failed') return '最近刷新未完成，保留可用版本'
  return lastRefreshStatus === 'no-manifest' ? '暂未取得发布清单' : '签名脚本已启用'
}
