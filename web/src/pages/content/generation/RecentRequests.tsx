import { useState } from 'react'
import type { GenerationState } from '../../../contracts/content/generation-state.ts'
import { Button } from '../../../ui/controls/Button.tsx'
import { Select } from '../../../ui/controls/Field.tsx'
import { Options } from '../../../ui/controls/Options.tsx'
import { SearchBox } from '../../../ui/controls/SearchBox.tsx'
import { FoldedCard } from '../../../ui/layout/FoldedCard.tsx'
import { PagerBar } from '../../../ui/lists/ListPagination.tsx'
import { useFilteredPaging } from '../../../ui/lists/use-filtered-paging.ts'
import { Chip } from '../../../ui/status/Chip.tsx'
import { EmptyState } from '../../../ui/status/EmptyState.tsx'
import { GENERATION_STATUSES } from './GenerationStatusCard.tsx'

const STATUS_FILTERS = {
  all: '全部状态',
  pending: '进行中',
  succeeded: '已完成',
  partial: '部分完成',
  failed: '未完成',
}

interface RecentRequestsProps {
  requests: readonly GenerationState[]
  disabled: boolean
  onLook: (request: GenerationState) => void
}

export function RecentRequests({ requests, disabled, onLook }: RecentRequestsProps) {
  const [status, setStatus] = useState('all')
  const list = useFilteredPaging(
    requests.filter((state) => status === 'all' || state.status === status),
    ({ request }) => [request.planName],
    status,
  )
  if (requests.length === 0) return null

  return (
    <FoldedCard title={`最近生文任务（${requests.length}）`}>
      <div className="vyr-card-head">
        <SearchBox compact {...list.search} placeholder="搜索最近生文任务名称" />
        <Select
          small
          className="w-auto"
          aria-label="最近生文任务状态"
          value={status}
          onChange={(event) => setStatus(event.target.value)}
        >
          <Options of={STATUS_FILTERS} />
        </Select>
      </div>
      {list.items.length === 0 && <EmptyState icon="search" text="没有匹配的生文任务" />}
      <ul className="vyr-rows">
        {list.items.map((state) => (
          <li key={state.requestId}>
            <span className="min-w-0 flex-1 wrap-anywhere">
              {state.request.planName}
              <span className="muted num">{` · ${state.completed}/${state.total} 篇`}</span>
            </span>
            <Chip tone={GENERATION_STATUSES[state.status].tone}>
              {GENERATION_STATUSES[state.status].label}
            </Chip>
            <Button small kind="quiet" disabled={disabled} onClick={() => onLook(state)}>
              查看任务结果
            </Button>
          </li>
        ))}
      </ul>
      <PagerBar {...list.pager} label="最近生文任务分页" unit="条任务" />
    </FoldedCard>
  )
}
