import { useState } from 'react'
import { ConsoleApi } from '../../../api/index.ts'
import type { KnowledgeRecord } from '../../../contracts/brand/knowledge.ts'
import { Button } from '../../../ui/controls/Button.tsx'
import { focusOnMount } from '../../../ui/focus/focus-on-mount.ts'
import { TOUCHES_NOTHING, useAction } from '../../../ui/hooks/use-action.ts'
import { Card } from '../../../ui/layout/Card.tsx'
import { InlineMessage } from '../../../ui/status/InlineMessage.tsx'

interface VersionConflictProps {
  itemId: string
  /** The user has seen this version, and merges by hand. */
  onAccept: (updatedAt: string) => void
}

export function VersionConflict({ itemId, onAccept }: VersionConflictProps) {
  const action = useAction(TOUCHES_NOTHING)
  const [latest, setLatest] = useState<KnowledgeRecord>()
  const look = () =>
    action.look('读取最新版本失败', async (step) => {
      setLatest(await step(() => ConsoleApi.knowledgeById(itemId)))
    })

  return (
    <Card className="is-attention grid grid-cols-1 gap-3 px-5 py-4">
      {latest && (
        <div className="wrap-anywhere">
          <b>服务器最新版本：{latest.title}</b>
          <p className="vyr-reading max-h-64 overflow-y-auto">{latest.content}</p>
          <p className="cap muted">来源：{latest.source || '未填写'}</p>
        </div>
      )}
      <InlineMessage text={action.error} ok={false} />
      <div className="vyr-actions">
        <Button ref={focusOnMount} busy={action.busy} onClick={() => void look()}>
          查看服务器最新版本
        </Button>
        {latest && (
          <Button kind="primary" soft onClick={() => onAccept(latest.updatedAt)}>
            已核对，继续编辑我的草稿
          </Button>
        )}
      </div>
    </Card>
  )
}
