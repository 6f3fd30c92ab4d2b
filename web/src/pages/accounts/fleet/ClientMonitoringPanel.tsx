import { useState } from 'react'
import { ConsoleApi } from '../../../api/index.ts'
import {
  readClientMonitoring,
  type ClientMonitoringReply,
} from '../../../contracts/accounts/client-monitoring.ts'
import { withDeadline } from '../../../domain/time/deadline.ts'
import { Button } from '../../../ui/controls/Button.tsx'
import { useResource } from '../../../ui/hooks/use-resource.ts'
import { Card } from '../../../ui/layout/Card.tsx'
import { ListSkeleton } from '../../../ui/lists/ListSkeleton.tsx'
import { Note } from '../../../ui/status/Note.tsx'
import { StickyMessage } from '../shared/StickyMessage.tsx'
import { AiAssistPolicyPanel } from './AiAssistPolicyPanel.tsx'
import { DeviceList } from './DeviceList.tsx'
import { shortHash, timeText } from './phrases.ts'
import { useDeviceCommands } from './use-device-commands.ts'

const READ_EVERY_MS = 15_000
const READ_LIMIT_MS = 15_000

/** How the computers of one web user are doing, and the commands that can be sent to them. */
export function ClientMonitoringPanel({ webUserId }: { webUserId: string }) {
  const fleet = useResource(
    `fleet of ${webUserId}`,
    (signal) =>
      withDeadline(READ_LIMIT_MS, (late) =>
        ConsoleApi.clientMonitoring(webUserId, AbortSignal.any([signal, late])),
      ).then(readClientMonitoring),
    { failure: '监控状态获取失败', poll: { everyMs: READ_EVERY_MS, visibleOnly: true } },
  )
  const { data: reply, error, loading, reading, reload } = fleet
  const commands = useDeviceCommands(webUserId, fleet)

  // Asking again doesn't make the old reply true: a failure stands until a read has succeeded.
  const [failure, setFailure] = useState('')
  if (!reading && failure !== error) setFailure(error)

  return (
    <Card
      title="客户端运行监控"
      description="每 15 秒更新。在线来自已认证的实时连接；历史登录和匿名脚本下载不能证明当前在线。"
      actions={
        <Button kind="quiet" icon="refresh-cw" busy={reading} onClick={reload}>
          {reading ? '获取中…' : '刷新状态'}
        </Button>
      }
    >
      {failure && (
        <Note tone="danger" role="alert" className="mx-5 my-3">
          {failure}。下方为上次观测，暂不能据此判断当前在线。
        </Note>
      )}
      <StickyMessage className="mx-5 mt-3" neutral {...commands.message} />
      {loading && <ListSkeleton count={2} />}
      {reply && (
        <>
          <div className="dense num grid grid-cols-1 gap-1 px-5 py-3">
            <Observation reply={reply} />
            <AiAssistPolicyPanel />
          </div>
          <DeviceList reply={reply} commands={commands} outdated={failure !== ''} />
        </>
      )}
      {commands.dialog}
    </Card>
  )
}

function Observation({ reply }: { reply: ClientMonitoringReply }) {
  const { sampledTasks, withReport, withoutReport, pendingPlatformReview, truncated } =
    reply.coverage
  return (
    <>
      <p className="soft">
        服务端观测：{timeText(reply.observedAt)} · 最新客户端：
        {shortHash(reply.latestBuild) || '尚未发布版本信息'}
      </p>
      <p className={withoutReport > 0 ? 'err' : 'soft'}>
        {`最近 ${sampledTasks} 个失败或待核验任务：${withReport} 个有本次执行诊断，`}
        {`${withoutReport} 个未匹配诊断，${pendingPlatformReview} 个等待平台审核或结果链接。`}
        {truncated && '这是有限样本，不能代表全部历史任务。'}
      </p>
    </>
  )
}
