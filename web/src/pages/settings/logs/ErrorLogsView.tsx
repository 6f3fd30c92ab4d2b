import { useState } from 'react'
import { ConsoleApi } from '../../../api/index.ts'
import { textOr } from '../../../contracts/readers.ts'
import {
  ERROR_LOG_CATEGORIES,
  ERROR_LOG_STATUSES,
  readErrorLogPage,
  type ErrorLogRow,
  type ErrorStatus,
} from '../../../contracts/settings/error-logs.ts'
import { getSessionUser } from '../../../session/session-store.ts'
import { Button } from '../../../ui/controls/Button.tsx'
import { Select } from '../../../ui/controls/Field.tsx'
import { Options } from '../../../ui/controls/Options.tsx'
import { SearchBox } from '../../../ui/controls/SearchBox.tsx'
import { useDelayedSearch } from '../../../ui/hooks/use-delayed-search.ts'
import { Card } from '../../../ui/layout/Card.tsx'
import { PageHeader } from '../../../ui/layout/PageHeader.tsx'
import { PagerBar } from '../../../ui/lists/ListPagination.tsx'
import { ListSkeleton } from '../../../ui/lists/ListSkeleton.tsx'
import { useServerPaging } from '../../../ui/lists/use-server-paging.ts'
import { Chip, type Tone } from '../../../ui/status/Chip.tsx'
import { EmptyState } from '../../../ui/status/EmptyState.tsx'
import { LoadFailure } from '../../../ui/status/LoadFailure.tsx'
import { formatLogTime } from './error-log-texts.ts'
import { ErrorLogDetailDialog } from './ErrorLogDetailDialog.tsx'
import { ErrorUploadCard } from './ErrorUploadCard.tsx'

const SEARCH_DELAY_MS = 250

const STATUS_TONES: Record<ErrorStatus, Tone> = {
  pending: 'warning',
  processing: 'info',
  resolved: 'success',
}

/** What went wrong: every role uploads it, and the platform settles it. */
export function ErrorLogsView() {
  const handles = getSessionUser()?.role === 'platform'
  const search = useDelayedSearch(SEARCH_DELAY_MS)
  const [status, setStatus] = useState('')
  const [category, setCategory] = useState('')
  const [opened, setOpened] = useState<ErrorLogRow>()

  const filters = { search: search.wanted, status, category }
  const logs = useServerPaging(JSON.stringify(filters), (paging) =>
    ConsoleApi.errorLogs({ ...filters, ...paging }).then(readErrorLogPage),
  )
  const { items = [], total = 0 } = logs.data ?? {}

  const showNewest = () => {
    logs.pager.onPageChange(1)
    logs.reload()
  }

  return (
    <>
      <PageHeader
        title="错误日志"
        description={
          handles
            ? '查看客户端主动上传的错误信息并记录处理结果'
            : '出现异常时上传诊断信息，帮助技术人员快速定位原因'
        }
        actions={<Chip icon="shield-check">敏感凭证会自动脱敏</Chip>}
      />
      {!handles && <ErrorUploadCard logs={logs} onUploaded={showNewest} />}
      <Card>
        <div className="vyr-card-head">
          <SearchBox
            className="w-64"
            value={search.typed}
            onChange={search.setTyped}
            placeholder="搜索账号、问题描述或 IP"
            maxLength={200}
          />
          <Select
            aria-label="状态筛选"
            value={status}
            onChange={({ target }) => setStatus(target.value)}
          >
            <Options of={{ '': '全部状态', ...ERROR_LOG_STATUSES }} />
          </Select>
          <Select
            aria-label="类型筛选"
            value={category}
            onChange={({ target }) => setCategory(target.value)}
          >
            <Options of={{ '': '全部类型', ...ERROR_LOG_CATEGORIES }} />
          </Select>
          <Button kind="quiet" icon="refresh-cw" onClick={logs.reload}>
            刷新
          </Button>
          <span className="muted dense num ml-auto" role="status">
            {logs.loading ? '加载中…' : logs.error ? '加载失败' : `共 ${total} 条`}
          </span>
        </div>
        {logs.loading && <ListSkeleton />}
        {logs.error && <LoadFailure text={logs.error} onRetry={logs.reload} />}
        {logs.data && items.length === 0 && <EmptyState icon="bug" text="暂无错误日志" />}
        <ul className="vyr-rows">
          {items.map((row) => (
            <LogRow key={row.id} row={row} onOpen={() => setOpened(row)} />
          ))}
        </ul>
        <PagerBar label="错误日志分页" unit="条" {...logs.pager} />
      </Card>
      {opened && (
        <ErrorLogDetailDialog
          row={opened}
          handles={handles}
          logs={logs}
          onClose={() => setOpened(undefined)}
        />
      )}
    </>
  )
}

function LogRow({ row, onOpen }: { row: ErrorLogRow; onOpen: () => void }) {
  const address = textOr(row.clientInfo.clientIp, '')
  return (
    <li>
      <Chip tone={STATUS_TONES[row.status]}>{ERROR_LOG_STATUSES[row.status]}</Chip>
      <div className="min-w-0 flex-1">
        <b className="block truncate" title={row.description}>
          {row.description}
        </b>
        <p className="muted cap num flex flex-wrap gap-x-3">
          <span>账号：{row.username}</span>
          <span>来源：{row.source === 'desktop' ? '桌面客户端' : '网页端'}</span>
          {address && <span>IP：{address}</span>}
          <span>{formatLogTime(row.createdAt)}</span>
        </p>
      </div>
      <Chip>{ERROR_LOG_CATEGORIES[row.category]}</Chip>
      <Button small kind="quiet" onClick={onOpen}>
        查看详情
      </Button>
    </li>
  )
}
