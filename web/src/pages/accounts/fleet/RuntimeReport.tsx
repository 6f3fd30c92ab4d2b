import type { UpdateBlockReason } from '#bridge/update-channel.ts'
import type {
  ClientMonitoringReply,
  DeviceRuntime,
} from '../../../contracts/accounts/client-monitoring.ts'
import { labelOf, type Labels } from '../../../domain/text/labels.ts'
import { dotted, joined } from '../../../domain/text/phrases.ts'
import { DownloadRecordView } from '../../../features/updates/DownloadRecordView.tsx'
import { MonitorControlReport } from './MonitorControlReport.tsx'
import { PackVersionList } from './PackVersionList.tsx'
import { shortHash, timeText } from './phrases.ts'

const UPDATE_PROGRESS_LABELS: Labels = {
  accepted: '指令已接受',
  checking: '正在检查最新版本',
  'verifying-cache': '正在校验本地安装包',
  'verifying-download': '正在校验下载完整性',
  ready: '安装包已校验',
  downloading: '正在从网络下载',
  waiting: '等待空闲',
  stopping: '正在停止任务并保存记录',
  installing: '已启动安装，等待新版重连',
  installed: '新版已启动并回报',
  current: '当前已是最新',
  failed: '更新未完成，请查看客户端或重新下发',
  interrupted: '更新被中断，尚未确认完成',
}

const UPDATE_BLOCKED_REASON_LABELS: Readonly<Record<UpdateBlockReason, string>> = {
  'platform-login-check': '平台账号登录检测进行中',
  publishing: '发布任务进行中',
  monitoring: '监测任务进行中',
  'platform-window': '平台窗口尚未关闭',
  'native-work': '本机操作进行中',
}

/** What a computer said of itself in its last heartbeat. */
export function RuntimeReport({
  runtime,
  reply,
}: {
  runtime: DeviceRuntime
  reply: ClientMonitoringReply
}) {
  const { clientInfo, receivedAt, update, diagnostics, queue, monitorControl } = runtime
  const { appVersion, buildRevision, platform, arch } = clientInfo
  const comparison = buildRevision === reply.latestBuild ? '与线上一致' : '与线上版本不同'
  return (
    <>
      <p title={buildRevision}>
        {dotted(`客户端 ${appVersion}`, shortHash(buildRevision), reply.latestBuild && comparison)}
      </p>
      <p className="soft">
        {dotted(`${platform} / ${arch}`, `状态上报于 ${timeText(receivedAt)}`)}
      </p>
      {update && <UpdateReport update={update} />}
      {diagnostics && (
        <p className="soft">
          诊断待传 {diagnostics.pendingCount} 条 · 最近成功：{timeText(diagnostics.lastSuccessAt)}
          <br />
          {dotted(
            `最近传输：${diagnostics.lastStatus || '暂无记录'}`,
            !diagnostics.durable && '本机持久保存不可用',
          )}
        </p>
      )}
      <PackVersionList name="发布脚本" channel={runtime.publishing} desired={reply.desiredPacks} />
      <PackVersionList
        name="VYR 监控脚本"
        channel={runtime.monitoring}
        desired={reply.desiredMonitorPacks}
      />
      {queue && (
        <p>
          {dotted(
            `发布队列：${queue.enabled ? '已启动' : '已暂停'}`,
            queue.mode === 'automatic' ? '自动发布' : '人工审核',
            queue.busy ? '正在处理' : '当前空闲',
            `后台等待 ${queue.waitingCount} 项`,
          )}
        </p>
      )}
      {monitorControl && <MonitorControlReport report={monitorControl} />}
    </>
  )
}

function UpdateReport({ update }: { update: NonNullable<DeviceRuntime['update']> }) {
  const { mode, status, progress, download, blockedReason, targetRevision } = update
  const isDownloading = status === 'downloading'
  const state = joined(
    `客户端${mode === 'force' ? '强制' : '空闲'}更新：`,
    isDownloading && !download
      ? '正在准备更新（旧版未区分阶段）'
      : labelOf(UPDATE_PROGRESS_LABELS, status),
    isDownloading && ` ${progress}%`,
    blockedReason && `（${labelOf(UPDATE_BLOCKED_REASON_LABELS, blockedReason)}）`,
  )
  return (
    <div className="my-1 grid gap-1 rounded-lg bg-inset px-3 py-2">
      <p title={`指令 ${update.commandId}`}>
        {dotted(
          state,
          targetRevision && `目标 ${shortHash(targetRevision)}`,
          timeText(update.updatedAt),
        )}
      </p>
      {download ? (
        <DownloadRecordView record={download} />
      ) : (
        <p className="cap muted">此记录未上报下载字节，无法据此判断是否重复下载。</p>
      )}
    </div>
  )
}
