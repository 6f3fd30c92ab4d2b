import type { ReactNode } from 'react'
import { Button } from '../../../ui/controls/Button.tsx'
import { InlineMessage } from '../../../ui/status/InlineMessage.tsx'
import { Note } from '../../../ui/status/Note.tsx'
import { AbandonButton } from '../creation/AbandonButton.tsx'
import type { Commands } from './use-commands.ts'
import type { Workspace } from './use-workspace.ts'

/** What stands between the header and the work: outcomes, failed loads and what is still unsettled. */
export function WorkspaceNotices({
  workspace,
  commands,
}: {
  workspace: Workspace
  commands: Commands
}) {
  const { listing, history, refresh, actions, dialog, open } = workspace
  const { pending } = workspace.creation
  const isCreating = dialog?.kind === 'creation'
  const error = history.error || listing.error

  return (
    <>
      {!isCreating && <InlineMessage {...actions.message} onDismiss={actions.dismiss} />}
      {workspace.awaitsHistory && (
        <Note className="vyr-publish-waiting">
          <Line
            role="status"
            text={
              history.error
                ? '尚未完成已有发布记录核对，请重新同步后继续。'
                : '正在核对已有发布记录…'
            }
          >
            {/* A request whose articles are gone would never reach its dialog. */}
            {isCreating && pending && history.error && (
              <AbandonButton small workspace={workspace} disabled={actions.busy} />
            )}
            <Button small onClick={() => open(undefined)}>
              取消本次打开
            </Button>
          </Line>
        </Note>
      )}
      {error && (
        <Note tone="danger">
          <Line role="alert" text={error}>
            <Button small onClick={refresh}>
              重新同步
            </Button>
          </Line>
        </Note>
      )}
      {listing.legacy > 0 && (
        <Note>{`有 ${listing.legacy} 条旧演示记录，未作为已发布结果展示。`}</Note>
      )}
      {pending && !isCreating && (
        <Note tone="warning">
          <Line text="上次创建的结果尚未确认，请先核对，再创建新的任务。">
            <Button small onClick={() => commands.openCreation(pending.mode)}>
              恢复未确认的提交
            </Button>
          </Line>
        </Note>
      )}
    </>
  )
}

function Line({ text, role, children }: { text: string; role?: string; children: ReactNode }) {
  return (
    <div className="vyr-publish-line">
      <p role={role}>{text}</p>
      {children}
    </div>
  )
}
