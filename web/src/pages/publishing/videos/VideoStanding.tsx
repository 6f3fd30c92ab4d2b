import { safeHref } from '../../../domain/web-address.ts'
import { callFacet, desktopBridge } from '../../../session/bridge.ts'
import { getSessionToken } from '../../../session/session-store.ts'
import { Button } from '../../../ui/controls/Button.tsx'
import { TOUCHES_NOTHING, useAction } from '../../../ui/hooks/use-action.ts'
import { Chip } from '../../../ui/status/Chip.tsx'
import { InlineMessage } from '../../../ui/status/InlineMessage.tsx'
import { useAssistantStart } from '../../../features/douyin-video/use-assistant-start.ts'
import type { VideoState } from '../../../features/douyin-video/video-tasks.ts'

export function VideoBadge({
  state: { published, active, problem, records },
}: {
  state: VideoState
}) {
  const address = safeHref(published?.publishedUrl)
  if (address) {
    return (
      <a className="vyr-chip is-success" href={address} target="_blank" rel="noopener noreferrer">
        已发抖音 ↗
      </a>
    )
  }
  if (published) return <Chip tone="success">已发布</Chip>
  if (active?.status === 'queued') return <Chip tone="info">排队待发</Chip>
  if (active) return <Chip tone="running">正在发布</Chip>
  if (problem?.status === 'uncertain') return <Chip tone="warning">待核对结果</Chip>
  if (problem) return <Chip tone="danger">发布中断</Chip>
  return <Chip look="text">{records > 0 ? `已有 ${records} 条记录` : '尚未发布'}</Chip>
}

export interface TaskPlaces {
  onOpenRecords: () => void
  onManageTask: (taskId: string) => void
}

/** The next thing to do about a video's task, if it has one that isn't settled. */
export function TaskButton({
  state: { active, problem },
  onOpenRecords,
  onManageTask,
}: TaskPlaces & { state: VideoState }) {
  const assistant = useAssistantStart()
  if (active && active.status !== 'queued') {
    return <WindowButton taskId={active.id} onOpenRecords={onOpenRecords} />
  }
  if (active && assistant.available && assistant.idle) {
    return (
      <Button
        small
        soft
        kind="primary"
        disabled={assistant.busy}
        onClick={() => void assistant.start()}
      >
        立即开始发布
      </Button>
    )
  }
  if (active) {
    return (
      <Button small onClick={onOpenRecords}>
        查看队列进度
      </Button>
    )
  }
  if (!problem) return null
  return (
    <Button small onClick={() => onManageTask(problem.id)}>
      继续处理 / 重试
    </Button>
  )
}

function WindowButton({ taskId, onOpenRecords }: { taskId: string; onOpenRecords: () => void }) {
  const action = useAction(TOUCHES_NOTHING)
  const show = () =>
    action.run('发布窗口未能打开，请到发布记录查看', async (step) => {
      const publishing = desktopBridge()?.publishing
      const token = getSessionToken()
      if (publishing?.focus && token) await step(() => callFacet(publishing.focus(token, taskId)))
      else onOpenRecords()
    })
  return (
    <>
      <Button small disabled={action.busy} onClick={() => void show()}>
        查看发布窗口
      </Button>
      <InlineMessage {...action.message} onDismiss={action.dismiss} />
    </>
  )
}
