import { useEffect, useState } from 'react'
import { ConsoleApi } from '../../api/index.ts'
import {
  parseLogCategories,
  parseOperationLogPage,
  type OperationLogEntry,
} from '../../contracts/operation-logs.ts'
import { getSessionToken } from '../../session/session-store.ts'
import { Ring } from '../../ui/Button.tsx'
import { Card } from '../../ui/Card.tsx'
import { copyText } from '../../ui/copy-text.ts'
import { EmptyState } from '../../ui/EmptyState.tsx'
import { Select } from '../../ui/Field.tsx'
import { InlineMessage } from '../../ui/InlineMessage.tsx'
import { DEFAULT_PAGE_SIZE, PagerBar } from '../../ui/ListPagination.tsx'
import { LoadFailure } from '../../ui/LoadFailure.tsx'
import { PageHeader } from '../../ui/PageHeader.tsx'
import { SearchBox } from '../../ui/SearchBox.tsx'
import { useResource } from '../../ui/useResource.ts'
import { categoryLabel, LOG_GROUPS } from './operation-log-labels.ts'
import { OperationLogRow, operationLogText } from './OperationLogRow.tsx'

const FIRST_PAGE = { search: '', category: '', page: 1, pageSize: DEFAULT_PAGE_SIZE }

const SEARCH_DELAY_MS = 250

/** What was done in the account of one sign-in. */
export function OperationLogsView({ token }: { token: string | undefined }) {
  const [query, setQuery] = useState(FIRST_PAGE)
  const [search, setSearch] = useState('')
  const [reloads, setReloads] = useState(0)
  const [copied, setCopied] = useState<boolean>()

  const isCurrent = () => getSessionToken() === token
  const own = async <T,>(reply: Promise<T>): Promise<T> => {
    const data = await reply
    if (!isCurrent()) throw new Error('登录账号已变化，请刷新')
    return data
  }
  const logs = useResource(JSON.stringify([query, reloads]), () =>
    own(ConsoleApi.operationLogs(query).then(parseOperationLogPage)),
  )
  const categories = useResource(`${reloads}`, () =>
    own(ConsoleApi.operationLogStats().then(parseLogCategories)),
  )
  const { items = [], total = 0 } = logs.data ?? {}

  /** A change of the filters leads back to the first page. */
  const filter = (changes: Partial<typeof FIRST_PAGE>) =>
    setQuery((last) => ({ ...last, page: 1, ...changes }))

  useEffect(() => {
    const wanted = search.trim()
    if (wanted === query.search) return
    const rest = setTimeout(() => {
      setQuery((last) => ({ ...last, search: wanted, page: 1 }))
    }, SEARCH_DELAY_MS)
    return () => clearTimeout(rest)
  }, [search, query.search])

  // Entries went while the user was on the last page.
  const lastPage = Math.max(1, Math.ceil(total / query.pageSize))
  if (logs.data && items.length === 0 && query.page > 1 && query.page !== lastPage) {
    filter({ page: lastPage })
  }

  const copy = async (entry: OperationLogEntry) => {
    if (!isCurrent()) return
    const done = await copyText(operationLogText(entry))
    if (isCurrent()) setCopied(done)
  }

  return (
    <>
      <PageHeader title="操作日志" description="记录系统中所有功能的使用情况" />
      <Card>
        <div className="vyr-card-head">
          <SearchBox
            className="w-80"
            value={search}
            onChange={setSearch}
            placeholder="搜索标题、平台、任务标识或 IP"
            maxLength={200}
          />
          <CategorySelect
            value={query.category}
            found={categories.data ?? []}
            onChange={(category) => filter({ category })}
          />
          <span className="muted dense num ml-auto" role="status">
            {logs.loading ? '加载中…' : logs.error ? '加载失败' : `共 ${total} 条记录`}
          </span>
        </div>
        {copied !== undefined && (
          // The copied entry may be far down the page.
          <div className="sticky top-(--notice) z-(--z-sticky) border-b border-line bg-card px-5 py-2">
            <InlineMessage
              ok={copied}
              text={copied ? '已复制本条日志' : '复制未完成，请展开完整说明后手动选择复制'}
            />
          </div>
        )}
        {logs.loading && (
          <p className="vyr-empty" role="status">
            <Ring large /> 正在加载操作日志…
          </p>
        )}
        {logs.error && <LoadFailure text={logs.error} onRetry={() => setReloads(reloads + 1)} />}
        {logs.data && items.length === 0 && <EmptyState icon="scroll-text" text="暂无操作日志" />}
        <ul className="divide-y divide-line">
          {items.map((entry) => (
            <OperationLogRow key={entry.id} entry={entry} onCopy={() => void copy(entry)} />
          ))}
        </ul>
        {logs.data && (
          <PagerBar
            label="操作日志分页"
            unit="条记录"
            total={total}
            page={query.page}
            pageSize={query.pageSize}
            onPageChange={(page) => filter({ page })}
            onPageSizeChange={(pageSize) => filter({ pageSize })}
          />
        )}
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
  const others = found.filter((category) => !LOG_GROUPS.some(({ key }) => key === category))
  return (
    <Select aria-label="日志分类" value={value} onChange={(event) => onChange(event.target.value)}>
      <option value="">全部分类</option>
      {[...LOG_GROUPS.map(({ key }) => key), ...others].map((category) => (
        <option key={category} value={category}>
          {categoryLabel(category) || category}
        </option>
      ))}
    </Select>
  )
}
