import type {
  ClientMonitoringReply,
  MonitoredDevice,
} from '../../../contracts/accounts/client-monitoring.ts'
import { labelOf, type Labels } from '../../../domain/text/labels.ts'
import { dotted } from '../../../domain/text/phrases.ts'
import { Chip } from '../../../ui/status/Chip.tsx'
import { CommandReceiptList } from './CommandReceiptList.tsx'
import { ConnectionDiagnostics } from './ConnectionDiagnostics.tsx'
import { DeviceControls } from './DeviceControls.tsx'
import { addressText, timeText } from './phrases.ts'
import { RuntimeReport } from './RuntimeReport.tsx'
import type { DeviceCommands } from './use-device-commands.ts'

export const DEVICE_PRESENCE_LABELS: Labels = {
  connected: '在线 · 已连接',
  recent: '近期有活动',
  stale: '较久未活动',
  unknown: '在线状态未知',
  revoked: '已撤销',
}

const SOURCE_LABELS: Labels = {
  request: '已认证请求',
  heartbeat: '客户端心跳',
  websocket: '实时连接',
}

interface DeviceCardProps {
  device: MonitoredDevice
  reply: ClientMonitoringReply
  commands: DeviceCommands
  /** The last read failed: the reply tells how things were. */
  outdated: boolean
}

export function DeviceCard({ device, reply, commands, outdated }: DeviceCardProps) {
  const { name, presence, control, requestInfo, runtime } = device
  return (
    <article
      aria-label={name}
      className="dense num grid grid-cols-1 gap-x-8 gap-y-3 border-t border-line px-5 py-4 wrap-anywhere wide:grid-cols-2"
    >
      <header className="vyr-actions col-span-full gap-x-3 gap-y-1">
        <h3 className="text-sm font-semibold">{name}</h3>
        <Chip tone={!outdated && presence.state === 'connected' ? 'success' : 'neutral'}>
          {outdated ? '当前状态待更新' : labelOf(DEVICE_PRESENCE_LABELS, presence.state)}
        </Chip>
        <p className="muted">
          {dotted(
            `最近观测：${timeText(presence.lastObservedAt)}`,
            labelOf(SOURCE_LABELS, presence.source, ''),
            addressText(control.remoteAddress || (requestInfo?.remoteAddress ?? '')),
          )}
        </p>
      </header>
      <div className="grid grid-cols-1 content-start gap-1">
        {runtime ? (
          <RuntimeReport runtime={runtime} reply={reply} />
        ) : (
          <p className="soft">客户端版本与诊断队列未知，需升级客户端并登录后上报。</p>
        )}
        <ConnectionDiagnostics device={device} />
      </div>
      <div className="grid grid-cols-1 content-start gap-2">
        <DeviceControls
          device={device}
          recheckTasks={reply.recheckTasks}
          commands={commands}
          outdated={outdated}
        />
        {device.commands.length > 0 && <CommandReceiptList commands={device.commands} />}
      </div>
    </article>
  )
}
