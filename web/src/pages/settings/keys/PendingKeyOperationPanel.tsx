import type { DeveloperKeyRecord } from '../../../contracts/settings/developer-keys.ts'
import { Button } from '../../../ui/controls/Button.tsx'
import { InlineMessage } from '../../../ui/status/InlineMessage.tsx'
import { Note } from '../../../ui/status/Note.tsx'
import { keyCandidates } from './developer-key-manager.ts'
import { STATUS_WORDS, type KeyOperation } from './key-operation.ts'
import type { DeveloperKeys } from './use-developer-keys.ts'

const ACTION_WORDS = { create: '创建', update: '更新', delete: '删除' }

interface PanelProps {
  handle: DeveloperKeys
  onRevoke: (key: DeveloperKeyRecord) => void
}

/** How the last write stands, and the way out of one whose outcome is open. */
export function PendingKeyOperationPanel({ handle, onRevoke }: PanelProps) {
  const { pending, notice, created } = handle.view
  return (
    <>
      <InlineMessage ok={false} text={handle.error} />
      {pending?.phase === 'submitting' && (
        <p className="soft dense" role="status">
          正在{ACTION_WORDS[pending.operation.action]} Key，请稍候…
        </p>
      )}
      {pending?.phase === 'unknown' && (
        <Note tone="warning">
          <div className="grid justify-items-start gap-2 wrap-anywhere">
            <b>操作结果待核对：{pending.operation.name}</b>
            {pending.operation.action === 'create' ? (
              <OpenCreate handle={handle} onRevoke={onRevoke} />
            ) : (
              <OpenChange handle={handle} operation={pending.operation} />
            )}
          </div>
        </Note>
      )}
      {pending?.phase === 'resolved' && (
        <div className="vyr-actions">
          {notice}
          <Button small onClick={handle.clearResolved}>
            重试清理暂存
          </Button>
        </div>
      )}
      {!pending && !created && <InlineMessage ok text={notice} />}
    </>
  )
}

function OpenCreate({ handle: { view, load }, onRevoke }: PanelProps) {
  const candidates = keyCandidates(view)
  return (
    <>
      <p>
        尚未收到可确认的创建回执，不能重复创建。请刷新列表核对本次新记录；若已创建但完整 Key
        丢失，确认撤销后再创建。
      </p>
      <Button small disabled={view.loading} onClick={load}>
        刷新列表核对创建结果
      </Button>
      {view.reviewed && (
        <p>
          {candidates.length > 0
            ? '以下是本次操作后新增的同名记录，请逐项核对；同名不保证一定来自该次请求。'
            : '尚未发现可确认的新记录。创建仍可能在处理中，请稍后刷新或联系管理员核查，不要重复提交。'}
        </p>
      )}
      {candidates.map((key) => (
        <div key={key.id} className="vyr-actions">
          {key.name} · {key.keyPrefix}…
          <Button small soft kind="danger" onClick={() => onRevoke(key)}>
            核对并撤销此 Key
          </Button>
        </div>
      ))}
    </>
  )
}

function OpenChange({ handle, operation }: { handle: DeveloperKeys; operation: KeyOperation }) {
  const target = operation.action === 'update' && `，目标状态仍为${STATUS_WORDS[operation.status]}`
  return (
    <>
      <p>请读取当前记录核对；重试会继续操作同一个 Key{target}。</p>
      <div className="vyr-actions">
        <Button small disabled={handle.view.loading} onClick={handle.load}>
          刷新核对当前状态
        </Button>
        <Button small onClick={() => handle.write((manager) => manager.retry())}>
          重试原操作
        </Button>
      </div>
    </>
  )
}
