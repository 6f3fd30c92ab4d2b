import { useState } from 'react'
import { dotted } from '../../../domain/text/phrases.ts'
import { Button } from '../../../ui/controls/Button.tsx'
import { CheckBox } from '../../../ui/controls/CheckBox.tsx'
import { yuan } from '../media-widgets.tsx'
import { OutcomeNote } from '../writes/OutcomeNote.tsx'
import type { ResourceDraft } from './resource-draft.ts'
import type { ResourceSave, SaveRecord } from './resource-journal.ts'

const TITLES = {
  pending: '目录保存结果待核对',
  succeeded: '媒体资源已保存',
  rejected: '媒体资源未保存',
}

interface ResourceSaveNoticeProps {
  save: ResourceSave
  /** The list shows, freshly read, the media of the saved one's name and category. */
  lookedUp: boolean
  onLookUp: (draft: ResourceDraft) => void
  onCleared: (ended: SaveRecord) => void
}

export function ResourceSaveNotice(props: ResourceSaveNoticeProps) {
  const { save, lookedUp, onLookUp, onCleared } = props
  const { record, running } = save
  if (!record) return null
  const { body, resourceId } = record.attempt
  const isPending = record.status === 'pending'

  const end = async (clear: () => Promise<unknown>) => {
    if (await clear()) onCleared(record)
  }

  const inDoubt = (
    <>
      {resourceId !== null && (
        <Button disabled={running} onClick={() => void save.retry()}>
          重试原保存
        </Button>
      )}
      <Button disabled={running} onClick={() => onLookUp(body)}>
        刷新并核对这项媒体
      </Button>
    </>
  )

  return (
    <OutcomeNote
      status={record.status}
      title={running ? '正在保存媒体资源…' : TITLES[record.status]}
      subject={dotted(body.name, yuan(body.amount), body.enabled ? '启用' : '停用')}
      storageError={save.persistenceError}
      actions={
        isPending ? inDoubt : <Button onClick={() => void end(save.clear)}>已确认，继续</Button>
      }
    >
      {'error' in record && <p>{record.error}</p>}
      {isPending && (
        <p className="soft">
          {resourceId === null
            ? '新增结果尚未确认，不能重复新增。请刷新目录，按媒体名称核对是否已创建。'
            : '可重试同一版本的保存；若服务器已保存，版本冲突时须刷新核对当前内容。'}
        </p>
      )}
      {isPending && lookedUp && (
        <Verification running={running} onEnd={() => void end(save.clearVerified)} />
      )}
    </OutcomeNote>
  )
}

function Verification({ running, onEnd }: { running: boolean; onEnd: () => void }) {
  const [checked, setChecked] = useState(false)
  return (
    <div className="mt-2 grid gap-2">
      <p>已按本次媒体名称和分类重新读取目录。请检查下面资源的价格、启用状态和说明，必要时翻页。</p>
      <div className="vyr-actions">
        <CheckBox checked={checked} onChange={({ target }) => setChecked(target.checked)}>
          已核对目录中的保存结果，结束本次核对，不重复提交
        </CheckBox>
        <Button small disabled={!checked || running} onClick={onEnd}>
          结束目录核对
        </Button>
      </div>
    </div>
  )
}
