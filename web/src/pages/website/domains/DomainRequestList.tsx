import {
  domainRequestLabel,
  type DomainRequest,
} from '../../../contracts/website/domain-request.ts'
import { localTime } from '../../../domain/time/local-time.ts'
import { SearchBox } from '../../../ui/controls/SearchBox.tsx'
import { PagerBar } from '../../../ui/lists/ListPagination.tsx'
import { useFilteredPaging } from '../../../ui/lists/use-filtered-paging.ts'
import { EmptyState } from '../../../ui/status/EmptyState.tsx'
import { DomainStatusChip } from '../../../features/platform-brand/DomainStatusChip.tsx'

interface DomainRequestListProps {
  requests: readonly DomainRequest[]
  currentDomain: string
}

/** The user's own requests, with what the operator has made of them. */
export function DomainRequestList({ requests, currentDomain }: DomainRequestListProps) {
  const { items, search, pager } = useFilteredPaging(requests, (request) => [
    request.domain,
    domainRequestLabel(request),
    request.requestNote,
    request.adminNote,
  ])
  if (requests.length === 0) return null

  return (
    <>
      <div className="vyr-subbar border-t border-line">
        <SearchBox
          compact
          className="w-72"
          placeholder="搜索域名、状态或处理备注"
          ariaLabel="搜索域名绑定申请"
          {...search}
        />
      </div>
      {items.length === 0 && <EmptyState icon="search" text="没有匹配的域名申请记录" />}
      <ul className="vyr-rows is-tall" aria-label="域名申请进度">
        {items.map((request) => (
          <li key={request.id}>
            <div className="grid min-w-0 flex-1 gap-0.5 wrap-anywhere">
              <div className="vyr-actions">
                <b>{request.domain}</b>
                <DomainStatusChip request={request} />
              </div>
              {request.requestNote && <p className="soft dense">申请说明：{request.requestNote}</p>}
              {request.adminNote && <p className="soft dense">处理备注：{request.adminNote}</p>}
              <p className="muted cap num">提交时间：{localTime(request.createdAt)}</p>
            </div>
            {request.status === 'completed' &&
              request.active &&
              request.domain === currentDomain && (
                <a
                  className="dense"
                  href={`https://${request.domain}`}
                  target="_blank"
                  rel="noreferrer"
                >
                  访问独立域名
                </a>
              )}
          </li>
        ))}
      </ul>
      <PagerBar compact label="域名申请分页" unit="条申请" {...pager} />
    </>
  )
}
