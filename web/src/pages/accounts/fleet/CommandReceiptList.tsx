import type { DeviceCommand } from '../../../contracts/accounts/client-monitoring.ts'
import { labelOf } from '../../../domain/text/labels.ts'
import { dotted } from '../../../domain/text/phrases.ts'
import { SearchBox } from '../../../ui/controls/SearchBox.tsx'
import { PagerBar } from '../../../ui/lists/ListPagination.tsx'
import { useFilteredPaging } from '../../../ui/lists/use-filtered-paging.ts'
import {
  describeCommandReceipt,
  describeLoginCheckPlatforms,
  OPERATION_STATUS_LABELS,
} from './command-texts.ts'
import { Fold } from './Fold.tsx'
import { addressText, timeText } from './phrases.ts'

export function CommandReceiptList({ commands }: { commands: readonly DeviceCommand[] }) {
  const { items, search, pager } = useFilteredPaging(
    commands,
    (command) => [
      describeCommandReceipt(command),
      describeLoginCheckPlatforms(command),
      command.operation?.code,
    ],
    String(commands.length),
  )
  return (
    <Fold summary={`待投递指令与最近回执（${commands.length}）`}>
      <SearchBox
        compact
        placeholder="搜索指令或状态回执"
        ariaLabel="搜索设备指令回执"
        {...search}
      />
      {items.length === 0 && <p className="muted">没有匹配的指令回执</p>}
      <ul className="divide-y divide-line">
        {items.map((command) => (
          <Receipt key={command.id} command={command} />
        ))}
      </ul>
      <PagerBar compact label="指令回执分页" unit="条指令" {...pager} />
    </Fold>
  )
}

function Receipt({ command }: { command: DeviceCommand }) {
  const { operation, status, createdAt, expiresAt, receivedAt } = command
  const execution =
    operation &&
    dotted(
      `实际执行：${labelOf(OPERATION_STATUS_LABELS, operation.status)}`,
      operation.code,
      addressText(operation.remoteAddress),
      timeText(operation.updatedAt),
    )
  const platforms = describeLoginCheckPlatforms(command)
  return (
    <li className="py-1.5">
      <p>{dotted(describeCommandReceipt(command), execution)}</p>
      {platforms && <p>平台明细：{platforms}</p>}
      <small className="cap muted">
        {dotted(
          timeText(createdAt),
          status === 'queued' && `投递截止 ${timeText(expiresAt)}`,
          receivedAt && '客户端已接收',
        )}
      </small>
    </li>
  )
}
