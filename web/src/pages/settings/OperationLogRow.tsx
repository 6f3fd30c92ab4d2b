import type { OperationLogEntry } from '../../contracts/operation-logs.ts'
import { Button } from '../../ui/Button.tsx'
import { Chip } from '../../ui/Chip.tsx'
import { Icon } from '../../ui/Icon.tsx'
import { TopicMark } from '../../ui/IdentityMark.tsx'
import { categoryLabel, LOG_GROUPS, operationActionText } from './operation-log-labels.ts'
import { relativeLogTime } from './relative-log-time.ts'

const NO_DETAIL = '此历史记录未保存详细说明'

interface OperationLogRowProps {
  entry: OperationLogEntry
  onCopy: () => void
}

export function OperationLogRow({ entry, onCopy }: OperationLogRowProps) {
  const { icon = 'scroll-text', color = 'var(--text-3)' } =
    LOG_GROUPS.find(({ key }) => key === entry.category) ?? {}
  const { ago, at } = relativeLogTime(entry.createdAt)
  return (
    <li className="flex gap-3 px-5 py-3">
      <TopicMark icon={icon} color={color} />
      <div className="grid min-w-0 flex-1 content-start gap-0.5">
        <div className="flex flex-wrap items-center gap-x-3 gap-y-1">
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
          <details className="cap">
            <summary className="muted w-max">查看完整说明</summary>
            <p className="dense soft py-2 wrap-anywhere whitespace-pre-line">{entry.detail}</p>
          </details>
        )}
      </div>
      <div className="cap muted num grid content-start justify-items-end text-right">
        <span>{ago}</span>
        <span>{at}</span>
        <Button kind="quiet" small className="-mr-2.5" onClick={onCopy}>
          复制日志
        </Button>
      </div>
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
