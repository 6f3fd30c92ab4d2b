import type { DownloadRecord } from '#bridge/update-channel.ts'
import { formatBeijingTime } from '../../domain/time/beijing-time.ts'

type Labels<Key extends 'trigger' | 'cache' | 'status'> = Readonly<
  Record<DownloadRecord[Key], string>
>

const TRIGGERS: Labels<'trigger'> = {
  automatic: '自动检查',
  manual: '手动检查',
  remote: '远程更新',
}

const CACHE_STATES: Labels<'cache'> = {
  checking: '待校验',
  miss: '无缓存',
  invalid: '缓存无效',
  complete: '复用完整缓存',
  partial: '断点缓存',
  'complete-partial': '复用完整临时包',
}

const STATUSES: Labels<'status'> = {
  'verifying-cache': '校验本地安装包',
  downloading: '网络下载',
  'verifying-download': '校验下载完整性',
  ready: '校验通过',
  failed: '未完成',
  interrupted: '执行中断',
}

/** One download of an update: what it cost and what the cache saved. */
export function DownloadRecordView({ record }: { record: DownloadRecord }) {
  const { startedAt, updatedAt, trigger, cache, status, revision, requestCount } = record
  const started = formatBeijingTime(startedAt, 'seconds')
  const updated = updatedAt === startedAt ? '' : formatBeijingTime(updatedAt, 'seconds')
  const span = [started, shortenSameDay(updated, started)].filter(Boolean).join(' → ')
  const facts = [TRIGGERS[trigger], CACHE_STATES[cache], STATUSES[status], revision.slice(0, 8)]
  return (
    <div className="vyr-download-record">
      <p>
        {span && <b>{span} · </b>}
        {facts.join(' · ')}
      </p>
      <p>
        安装包：{byteText(record.expectedBytes)} · 使用本地数据：{byteText(record.reusedBytes)}
      </p>
      <p>
        本次网络接收：{byteText(record.downloadedBytes)}
        {describeMeasurement(record)} · 下载请求尝试：{requestCount} 次
      </p>
      {record.rangeOffset > 0 && (
        <p>
          请求续传位置：{byteText(record.rangeOffset)}
          {record.httpStatus === 200 && '；服务端返回全量，重新下载完整包'}
        </p>
      )}
      <small>
        仅统计安装包响应正文，不含版本检查、HTTP/TLS 开销。
        {requestCount === 0 &&
          (status === 'ready' ? '此次未请求下载安装包。' : '尚未发起安装包下载。')}
      </small>
      <details>
        <summary>下载记录标识</summary>
        <p>记录 {record.id}</p>
        <p>构建 {revision}</p>
        <p>SHA256 {record.sha256}</p>
        {record.commandId && <p>指令 {record.commandId}</p>}
        <p>
          开始 {started || startedAt}
          {updated && ` · 更新 ${updated}`}（北京时间） · {TRIGGERS[trigger]}
        </p>
      </details>
    </div>
  )
}

function shortenSameDay(time: string, reference: string): string {
  const day = reference.slice(0, 10)
  return day && time.startsWith(day) ? time.slice(11) : time
}

function describeMeasurement({
  measurementComplete,
  requestCount,
  status,
}: DownloadRecord): string {
  if (measurementComplete || requestCount === 0) return ''
  return status === 'downloading' ? '（接收中）' : '（记录未完成，实际可能更多）'
}

function byteText(bytes: number): string {
  const exact = `${bytes.toLocaleString()} B`
  return bytes < 1024 ? exact : `${exact}（${(bytes / 1024 / 1024).toFixed(2)} MiB）`
}
