import type {
  ClientMonitoringReply,
  MonitoredDevice,
} from '../../../contracts/accounts/client-monitoring.ts'
import { platformDisplayName } from '../../../domain/platform-catalogue.ts'
import { labelOf, type Labels } from '../../../domain/text/labels.ts'
import { dotted, joined } from '../../../domain/text/phrases.ts'
import { Button } from '../../../ui/controls/Button.tsx'
import { Select } from '../../../ui/controls/Field.tsx'
import {
  DEVICE_COMMAND_LABELS,
  PLAIN_COMMAND_KINDS,
  type DeviceCommandKind,
} from './command-texts.ts'
import { Fold } from './Fold.tsx'
import type { DeviceCommands } from './use-device-commands.ts'

type RecheckTask = ClientMonitoringReply['recheckTasks'][number]

interface DeviceControlsProps {
  device: MonitoredDevice
  recheckTasks: readonly RecheckTask[]
  commands: DeviceCommands
  /** The last read failed, so nobody knows whether the device still listens. */
  outdated: boolean
}

const RECHECK_TASK_STATUS_LABELS: Labels = {
  failed: '未完成',
  uncertain: '待核验',
  published: '已发表',
}

/** A command can be sent only to a connected device that has announced its kind. */
export function DeviceControls({ device, recheckTasks, commands, outdated }: DeviceControlsProps) {
  const { id, name, clientAccountId, publishReviewRequired } = device
  const { connected, capabilities } = device.control
  const canSend = (kind: DeviceCommandKind) =>
    connected &&
    !outdated &&
    !commands.locked &&
    capabilities.includes(kind) &&
    !(kind === 'start-publishing' && publishReviewRequired)

  const tasks = recheckTasks.filter(
    ({ userId, loginDeviceId }) =>
      userId === clientAccountId && (!loginDeviceId || loginDeviceId === id),
  )
  const taskId = tasks.find((task) => task.id === commands.chosenTasks[id])?.id ?? ''

  return (
    <div className="grid grid-cols-1 content-start gap-2">
      <div className="vyr-actions gap-1.5">
        {PLAIN_COMMAND_KINDS.map((kind) => (
          <Button
            key={kind}
            small
            disabled={!canSend(kind)}
            onClick={() => void commands.send(id, kind)}
          >
            {DEVICE_COMMAND_LABELS[kind]}
          </Button>
        ))}
      </div>
      {publishReviewRequired && (
        <p className="cap text-warning">
          此客户端账号已开启「发布前人工确认」，不能远程启动自动发布；请客户在发布助手中取消该勾选，或上级在用户管理中关闭。
        </p>
      )}
      <div className="vyr-actions flex-nowrap">
        <span className="soft flex-none">核对已有文章</span>
        <Select
          small
          className="min-w-0 flex-1"
          aria-label={`选择 ${name} 的待核验文章`}
          value={taskId}
          disabled={!canSend('recheck-publishing-result')}
          onChange={(event) => commands.chooseTask(id, event.target.value)}
        >
          <option value="">请选择文章</option>
          {tasks.map((task) => (
            <option key={task.id} value={task.id}>
              {describeTask(task)}
            </option>
          ))}
        </Select>
        <Button
          small
          disabled={!canSend('recheck-publishing-result') || taskId === ''}
          onClick={() => void commands.send(id, 'recheck-publishing-result', taskId)}
        >
          核对发布结果
        </Button>
      </div>
      <Fold summary="核对与采集说明">
        <p>
          核对在执行过该任务的电脑上进行，沿用原文章快照和授权，只读取、不会再次投稿；平台审核期间在后台等待，不阻塞下一篇。快照缺失或授权已变化时会记录原因。
        </p>
        <p>
          采集现场只收集该账号仍打开的任务窗口（等待扫码、等待审核或失败后保留），在后台上传脱敏的页面结构、公开脚本和实际使用的脚本版本，不会操作平台页面。没有窗口或采集不完整时会记录原因。
        </p>
      </Fold>
      {connected && !capabilities.includes('start-publishing') && (
        <p className="cap text-warning">
          当前客户端仅支持状态与诊断指令；远程启停发布需要升级基础客户端。
        </p>
      )}
      {!connected && <p className="cap muted">设备连接后可操作。离线命令不会排队执行。</p>}
    </div>
  )
}

function describeTask({ title, loginDeviceId, platformKey, status }: RecheckTask): string {
  return dotted(
    joined(title, !loginDeviceId && '（旧任务，设备归属待核对）'),
    platformDisplayName(platformKey),
    labelOf(RECHECK_TASK_STATUS_LABELS, status),
  )
}
