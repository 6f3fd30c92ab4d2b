import type { OperationLogEntry } from '../../../contracts/settings/operation-logs.ts'
import { Button } from '../../../ui/controls/Button.tsx'
import { Chip } from '../../../ui/status/Chip.tsx'
import { Icon } from '../../../ui/Icon.tsx'
import { TopicMark } from '../../../ui/layout/IdentityMark.tsx'
import { categoryLabel, OPERATION_LOG_GROUPS, operationActionText } from './operation-log-labels.ts'
import { relativeLogTime } from './relative-log-time.ts'

const NO_DETAIL = '此历史记录未保存详细说明'

interface OperationLogRowProps {
  entry: OperationLogEntry
  onCopy: () => void
}

export function OperationLogRow({ entry, onCopy }: OperationLogRowProps) {
  const { icon = 'scroll-text', color = 'var(--text-3)' } =
    OPERATION_LOG_GROUPS.find(({ key }) => key === entry.category) ?? {}
  const { ago, at } = relativeLogTime(entry.createdAt)
  return (
    <li className="has-open:items-start">
      <TopicMark icon={icon} color={color} />
      <div className="grid min-w-0 flex-1 grid-cols-[minmax(0,auto)_1fr] items-center gap-x-3">
        <div className="col-span-2 flex flex-wrap items-center gap-x-3">
          <b className="wrap-anywhere">{operationActionText(entry.action)}</b>
          <Chip>{categoryLabel(entry.category) || '其他操作'}</Chip>
          {entry.username && (
            <span className="soft cap">
              <Icon name="user" size={14} /> {entry.username}
            </span>
          )}
          {entry.ip && <span className="muted cap num">IP：{entry.ip}</span>}
        </div>
        <p className="soft dense truncate" title={entry.detail || undefined}>
          {entry.detail || NO_DETAIL}
        </p>
        {entry.detail && (
          // The fold begins at the end of the detail's line and opens below it.
          <details className="contents details-content:col-span-2">
            <summary className="muted cap -my-0.5 max-w-none">查看完整说明</summary>
            <p className="dense soft py-2 wrap-anywhere whitespace-pre-line">{entry.detail}</p>
          </details>
        )}
      </div>
      <div className="cap muted num grid flex-none text-right">
        <span>{ago}</span>
        <span>{at}</span>
      </div>
      <Button kind="quiet" small onClick={onCopy}>
        复制日志
      </Button>
    </li>
  )
}

/** The entry as a text that can be passed on. */
export function operationLogText(entry: OperationLogEntry): string {
  const { action, createdAt, username, ip, detail } = entry
  return [createdAt, operationActionText(action), username, ip && `IP: ${ip}`, detail || NO_DETAIL]
    .filter(Boolean)
    .join('\n')
}
