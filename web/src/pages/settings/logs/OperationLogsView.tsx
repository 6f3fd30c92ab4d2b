import { useState } from 'react'
import { ConsoleApi } from '../../../api/index.ts'
import {
  parseLogCategories,
  parseOperationLogPage,
  type OperationLogEntry,
} from '../../../contracts/settings/operation-logs.ts'
import { Card } from '../../../ui/layout/Card.tsx'
import { copyText } from '../../../ui/copy-text.ts'
import { EmptyState } from '../../../ui/status/EmptyState.tsx'
import { Select } from '../../../ui/controls/Field.tsx'
import { InlineMessage } from '../../../ui/status/InlineMessage.tsx'
import { PagerBar } from '../../../ui/lists/ListPagination.tsx'
import { useServerPaging } from '../../../ui/lists/use-server-paging.ts'
import { LoadFailure } from '../../../ui/status/LoadFailure.tsx'
import { PageHeader } from '../../../ui/layout/PageHeader.tsx'
import { SearchBox } from '../../../ui/controls/SearchBox.tsx'
import { TOUCHES_NOTHING, useAction } from '../../../ui/hooks/use-action.ts'
import { useDelayedSearch } from '../../../ui/hooks/use-delayed-search.ts'
import { useResource } from '../../../ui/hooks/use-resource.ts'
import { categoryLabel, OPERATION_LOG_GROUPS } from './operation-log-labels.ts'
import { OperationLogRow, operationLogText } from './OperationLogRow.tsx'

const SEARCH_DELAY_MS = 250
const COPY_FAILURE = '复制未完成，请展开完整说明后手动选择复制'

/** What was done in the account. */
export function OperationLogsView() {
  const search = useDelayedSearch(SEARCH_DELAY_MS)
  const [category, setCategory] = useState('')
  const copying = useAction(TOUCHES_NOTHING)

  const filters = { search: search.wanted, category }
  const logs = useServerPaging(JSON.stringify(filters), (paging) =>
    ConsoleApi.operationLogs({ ...filters, ...paging }).then(parseOperationLogPage),
  )
  const categories = useResource('log-categories', () =>
    ConsoleApi.operationLogStats().then(parseLogCategories),
  )
  const { items = [], total = 0 } = logs.data ?? {}

  const reload = () => {
    logs.reload()
    categories.reload()
  }

  const copy = (entry: OperationLogEntry) =>
    copying.run(COPY_FAILURE, async (step) => {
      if (!(await step(() => copyText(operationLogText(entry))))) throw new Error(COPY_FAILURE)
      return '已复制本条日志'
    })

  return (
    <>
      <PageHeader title="操作日志" description="记录系统中所有功能的使用情况" />
      <Card>
        <div className="vyr-card-head">
          <SearchBox
            className="w-80"
            value={search.typed}
            onChange={search.setTyped}
            placeholder="搜索标题、平台、任务标识或 IP"
            maxLength={200}
          />
          <CategorySelect value={category} found={categories.data ?? []} onChange={setCategory} />
          <span className="muted dense num ml-auto" role="status">
            {logs.loading ? '加载中…' : logs.error ? '加载失败' : `共 ${total} 条记录`}
          </span>
        </div>
        {copying.message.text && (
          // The copied entry may be far down the page.
          <div className="sticky top-(--notice) z-(--z-sticky) border-b border-line bg-card px-5 py-2">
            <InlineMessage {...copying.message} />
          </div>
        )}
        {logs.loading && <EmptyState loading text="正在加载操作日志…" />}
        {logs.error && <LoadFailure text={logs.error} onRetry={reload} />}
        {logs.data && items.length === 0 && <EmptyState icon="scroll-text" text="暂无操作日志" />}
        <ul className="vyr-rows">
          {items.map((entry) => (
            <OperationLogRow key={entry.id} entry={entry} onCopy={() => void copy(entry)} />
          ))}
        </ul>
        <PagerBar label="操作日志分页" unit="条记录" {...logs.pager} />
      </Card>
    </>
  )
}

interface CategorySelectProps {
  value: string
  /** The categories that occur in the logs; the groups are always offered. */
  found: readonly string[]
  onChange: (category: string) => void
}

function CategorySelect({ value, found, onChange }: CategorySelectProps) {
  const others = found.filter(
    (category) => !OPERATION_LOG_GROUPS.some(({ key }) => key === category),
  )
  return (
    <Select aria-label="日志分类" value={value} onChange={(event) => onChange(event.target.value)}>
      <option value="">全部分类</option>
      {[...OPERATION_LOG_GROUPS.map(({ key }) => key), ...others].map((category) => (
        <option key={category} value={category}>
          {categoryLabel(category) || category}
        </option>
      ))}
    </Select>
  )
}
