import type {
  DeviceRuntime,
  MonitoredDevice,
} from '../../../contracts/accounts/client-monitoring.ts'
import { labelOf, type Labels } from '../../../domain/text/labels.ts'
import { dotted, joined } from '../../../domain/text/phrases.ts'
import { Fold } from './Fold.tsx'
import { addressText, shortHash, timeText } from './phrases.ts'

type RequestInfo = NonNullable<MonitoredDevice['requestInfo']>
type Link = NonNullable<NonNullable<DeviceRuntime['connection']>['control']>

const CONNECTION_STATE_LABELS: Labels = {
  connecting: '正在连接',
  authenticating: '正在认证',
  connected: '连接成功',
  retrying: '等待重试',
  stopped: '已停止重连',
  pending: '等待首次上报',
  sending: '正在上报',
  ok: '上报成功',
  unregistered: '设备未登记',
}

const CONNECTION_REASON_LABELS: Labels = {
  'network-error': '网络连接失败（底层未提供更具体原因）',
  'dns-failed': '域名解析失败',
  'tls-failed': 'TLS证书或握手失败',
  'connection-refused': '连接被拒绝',
  'connection-reset': '连接被重置',
  timeout: '网络请求超时',
  'handshake-timeout': 'WebSocket握手超时',
  'heartbeat-timeout': 'WebSocket心跳超时',
  'session-rejected': 'WebSocket登录被拒绝',
  'connection-replaced': '连接被另一实例替换',
  'protocol-invalid': '通信协议不匹配',
  'http-rejected': 'HTTP上报被服务端拒绝',
  'invalid-ack': '服务端回执格式不匹配',
  'device-unregistered': '设备未登记',
  'health-read-failed': '部分状态读取超时或失败',
}

const FAILURE_PHASE_LABELS: Labels = {
  connecting: '建立连接',
  authenticating: '连接认证',
  connected: '保持连接',
  request: '发送请求',
  ack: '读取回执',
}

/** What the service has seen of a computer's connections, and what the computer says of them. */
export function ConnectionDiagnostics({ device }: { device: MonitoredDevice }) {
  const { control, requestInfo, runtime } = device
  const reported =
    requestInfo?.connection ?? requestInfo?.lastReported?.connection ?? runtime?.connection
  const lines = [
    control.connected && control.remoteAddress && `实时控制通道 IP：${control.remoteAddress}`,
    ...(requestInfo
      ? describeRequests(requestInfo)
      : ['尚无认证请求明细，等待这台设备下一次请求。']),
    reported?.control && describeLink('WebSocket', reported.control),
    reported?.heartbeat && describeLink('HTTP心跳', reported.heartbeat),
  ]
  return (
    <Fold summary="连接诊断">
      {lines.map((line) => line && <p key={line}>{line}</p>)}
      <p className="muted">
        连接诊断可通过HTTP补传。客户端自报及历史记录不等于当前在线，以上方实时连接为准。
      </p>
    </Fold>
  )
}

function describeRequests(request: RequestInfo): (string | undefined)[] {
  const { lastHeartbeat: heartbeat, lastReported: reported } = request
  return [
    dotted(
      `最近认证请求：${timeText(request.receivedAt)}`,
      request.route,
      `HTTP ${request.httpStatus}`,
      addressText(request.remoteAddress),
    ),
    describeMetadata(request),
    heartbeat &&
      dotted(
        `服务端收到的最近心跳请求：${timeText(heartbeat.receivedAt)}`,
        `HTTP ${heartbeat.httpStatus}`,
        addressText(heartbeat.remoteAddress),
      ) + '；请求到达不代表心跳已成功保存。',
    reported &&
      dotted(
        `最近有效自报构建：${shortHash(reported.reportedBuild)}`,
        timeText(reported.receivedAt),
        addressText(reported.remoteAddress),
      ) + '。缺少元数据的新请求保留这条历史，不视为新的版本确认。',
  ]
}

function describeMetadata({ metadata, reportedBuild }: RequestInfo): string {
  if (metadata === 'reported')
    return `请求自报构建：${shortHash(reportedBuild) || '未知'} · 通信诊断协议1`
  if (metadata === 'invalid') return '本次请求的通信元数据无效，原内容未保存。'
  return '本次请求未携带构建和通信元数据；可能是旧版或诊断未启动，不能仅凭此判定。'
}

function describeLink(name: string, link: Link): string {
  const { state, reason, failurePhase, closeCode, httpStatus, retryAt } = link
  return dotted(
    `${name}（客户端自报）：${labelOf(CONNECTION_STATE_LABELS, state, '未知')}`,
    `尝试${link.attempt}次`,
    `连续失败${link.failureCount}次`,
    reason &&
      joined(
        `最近异常：${labelOf(CONNECTION_REASON_LABELS, reason, '未知原因')}`,
        failurePhase && `（${labelOf(FAILURE_PHASE_LABELS, failurePhase, '未知阶段')}）`,
        closeCode && `，关闭码${closeCode}`,
        httpStatus && `，HTTP ${httpStatus}`,
        `（${timeText(link.lastFailureAt)}）`,
      ),
    retryAt && `下次重试 ${timeText(retryAt)}`,
  )
}
