import { useState } from 'react'
import type { AlbumDescriptionState } from '../../../../contracts/media/album-description.ts'
import { Button, IconButton, Ring } from '../../../../ui/controls/Button.tsx'
import { Icon } from '../../../../ui/Icon.tsx'
import { Card } from '../../../../ui/layout/Card.tsx'
import { InlineMessage } from '../../../../ui/status/InlineMessage.tsx'
import type { AlbumDescriptionJob } from './use-description-job.ts'

const STATUS_LABELS = {
  pending: '处理中',
  succeeded: '已完成',
  partial: '部分完成',
  failed: '未完成',
}

/** How far the descriptions are, what they have cost, and the way back to an interrupted request. */
export function DescriptionPanel({ job }: { job: AlbumDescriptionJob }) {
  const { result, operation, error, busy } = job
  const [dismissedId, dismiss] = useState('')
  const isOpen = operation !== undefined || error !== ''
  if (!isOpen && (!result || result.requestId === dismissedId)) return null

  return (
    <Card
      className="flex items-center gap-3 py-2.5 pr-4 pl-5"
      aria-live="polite"
      data-album-description
    >
      {operation && !error ? <Ring /> : <Icon name="sparkles" className="muted" />}
      <div className="min-w-0 flex-1">
        {result && <p>{progressText(result)}</p>}
        <InlineMessage
          ok={false}
          open={operation !== undefined}
          text={error || (result?.error ?? '')}
        />
      </div>
      {isOpen ? (
        <Button small disabled={busy} onClick={() => void job.recover()}>
          恢复图片描述任务
        </Button>
      ) : (
        <IconButton
          icon="x"
          label="关闭图片描述提示"
          title="关闭提示"
          onClick={() => dismiss(result?.requestId ?? '')}
        />
      )}
    </Card>
  )
}

function progressText({ status, completed, total, cost, reserved }: AlbumDescriptionState): string {
  const held = reserved > 0 ? ` · 预留 ${reserved} 算力` : ''
  return `图片描述${STATUS_LABELS[status]} · ${completed}/${total} 张 · 已扣 ${cost} 算力${held}`
}
