import { useEffect, useId, useState } from 'react'
import type { UpdateSnapshot } from '#bridge/update-channel.ts'
import { Button, Ring } from '../../ui/controls/Button.tsx'
import { copyText } from '../../ui/copy-text.ts'
import { Icon } from '../../ui/Icon.tsx'
import { ModalDialog } from '../../ui/dialogs/ModalDialog.tsx'
import {
  describeUpdateStatus,
  type CommandState,
  type UpdateCommand,
  type UpdateView,
} from './update-status.ts'
import { UpdateDetails } from './UpdateDetails.tsx'

interface UpdateDialogProps {
  snapshot: UpdateSnapshot
  command: CommandState
  onCommand: (name: UpdateCommand) => void
  onClose: () => void
}

export function UpdateDialog({ snapshot, command, onCommand, onClose }: UpdateDialogProps) {
  const view = describeUpdateStatus(snapshot, command)
  const messageId = useId()
  const checking = command.pending === 'check' || snapshot.status === 'checking'
  return (
    <ModalDialog
      topic="应用更新"
      title="客户端更新"
      closeLabel="关闭更新详情"
      className="vyr-update-dialog"
      aria-describedby={messageId}
      onClose={onClose}
    >
      <Versions view={view} />
      <section className={`vyr-update-state is-${view.tone}`}>
        {view.icon ? <Icon name={view.icon} size={20} /> : <Ring large />}
        <div>
          <h3>{view.statusLabel}</h3>
          <p id={messageId} role={command.error ? 'alert' : 'status'}>
            {view.message}
          </p>
          {snapshot.status === 'downloading' && <DownloadProgress percent={snapshot.progress} />}
          <InstallHint view={view} isReady={snapshot.status === 'ready' && !command.pending} />
        </div>
      </section>
      {snapshot.notes && (
        <section>
          <h3>{snapshot.title || '本次更新'}</h3>
          <p className="vyr-feedback-message">{snapshot.notes}</p>
        </section>
      )}
      <UpdateDetails snapshot={snapshot} view={view} />
      <div className="vyr-feedback-actions">
        <Button
          disabled={view.busy || snapshot.status === 'unsupported'}
          busy={checking}
          onClick={() => onCommand('check')}
        >
          {checking ? '检查中…' : '检查更新'}
        </Button>
        {snapshot.status === 'ready' && (
          <Button
            kind="primary"
            disabled={view.busy || view.blocked !== ''}
            busy={command.pending === 'install'}
            onClick={() => onCommand('install')}
          >
            {command.pending === 'install' ? '准备安装…' : view.blocked || '安装更新'}
          </Button>
        )}
      </div>
    </ModalDialog>
  )
}

function Versions({ view }: { view: UpdateView }) {
  const { currentSummary, latestSummary, copyText: versions } = view
  const { status, copy } = useCopy(versions)
  if (!currentSummary && !latestSummary) return null
  return (
    <dl className="vyr-update-versions">
      <dt>当前版本</dt>
      <dd>{currentSummary}</dd>
      <Button kind="quiet" small icon="copy" onClick={() => void copy()}>
        {status === COPIED ? COPIED : '复制版本信息'}
      </Button>
      {status !== COPIED && status && <small role="status">{status}</small>}
      {latestSummary && (
        <>
          <dt>最新版本</dt>
          <dd>{latestSummary}</dd>
        </>
      )}
    </dl>
  )
}

const COPIED = '已复制'

/** Copies a text and says for two seconds how that went. */
function useCopy(text: string) {
  const [outcome, setOutcome] = useState<{ status: string }>()
  useEffect(() => {
    const timer = outcome && setTimeout(() => setOutcome(undefined), 2000)
    return () => clearTimeout(timer)
  }, [outcome])
  return {
    status: outcome?.status,
    copy: async () =>
      setOutcome({ status: (await copyText(text)) ? COPIED : '请展开技术详情查看' }),
  }
}

function DownloadProgress({ percent }: { percent: number }) {
  return (
    <div className="flex items-center gap-3">
      <progress className="vyr-progress" max={100} value={percent} aria-label="更新下载进度" />
      <span className="num dense">{percent}%</span>
    </div>
  )
}

function InstallHint({ view, isReady }: { view: UpdateView; isReady: boolean }) {
  if (view.blocked) return <p>安装包已就绪。条件满足后，安装按钮会自动恢复。</p>
  return isReady && <p>安装需要退出客户端，点击后会再次请你确认。</p>
}
