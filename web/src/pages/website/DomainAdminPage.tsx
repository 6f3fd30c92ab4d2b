import { useState } from 'react'
import { ConsoleApi } from '../../api/index.ts'
import {
  DOMAIN_REQUEST_STATUS_LABELS,
  readDomainRequests,
  type DomainRequest,
  type DomainRequestStatus,
} from '../../contracts/website/domain-request.ts'
import { Button } from '../../ui/controls/Button.tsx'
import { Filter } from '../../ui/controls/Filter.tsx'
import { SearchBox } from '../../ui/controls/SearchBox.tsx'
import { useConfirm, type ConfirmRequest } from '../../ui/dialogs/ConfirmDialog.tsx'
import { useAction } from '../../ui/hooks/use-action.ts'
import { useResource } from '../../ui/hooks/use-resource.ts'
import { Card } from '../../ui/layout/Card.tsx'
import { PageHeader } from '../../ui/layout/PageHeader.tsx'
import { PagerBar } from '../../ui/lists/ListPagination.tsx'
import { ListSkeleton } from '../../ui/lists/ListSkeleton.tsx'
import { useFilteredPaging } from '../../ui/lists/use-filtered-paging.ts'
import { EmptyState } from '../../ui/status/EmptyState.tsx'
import { InlineMessage } from '../../ui/status/InlineMessage.tsx'
import { LoadFailure } from '../../ui/status/LoadFailure.tsx'
import { Stat } from '../../ui/status/Stat.tsx'
import { DomainReviewRow, type Verdict } from './domains/DomainReviewRow.tsx'
import { sendOrFind } from './shell/send-or-find.ts'

const STATUSES = Object.keys(DOMAIN_REQUEST_STATUS_LABELS) as DomainRequestStatus[]
const LABELS = { ...DOMAIN_REQUEST_STATUS_LABELS, all: '全部' }
type StatusFilter = keyof typeof LABELS

interface TypedNote {
  text: string
  /** The stored note that it was typed over. */
  over: string
}

const loadRequests = () => ConsoleApi.domainAdmin().then(readDomainRequests)

/** Where the operator records how far each domain is. The binding itself is done on the server. */
export function DomainAdminPage() {
  const requests = useResource('domain-admin', loadRequests)
  const action = useAction([requests])
  const { confirm, dialog } = useConfirm()
  const [filter, setFilter] = useState<StatusFilter>('all')
  // They stay until their own row has been changed, however often the list is read again.
  const [typedNotes, setTypedNotes] = useState<Record<string, TypedNote | undefined>>({})
  const noteOf = ({ id, adminNote }: DomainRequest) => typedNotes[id]?.text ?? adminNote

  const having = (wanted: StatusFilter) =>
    (requests.data ?? []).filter(({ status }) => wanted === 'all' || status === wanted)
  const { items, search, pager } = useFilteredPaging(
    having(filter),
    (row) => [row.domain, row.username, row.agentName, row.requestNote, row.adminNote],
    filter,
  )

  const review = (request: DomainRequest, verdict: Verdict) =>
    action.run(
      '处理失败，输入已保留，请刷新申请状态后重试',
      async (step) => {
        const { id, version } = request
        if (verdict !== 'processing' && !(await step(() => confirm(question(request, verdict))))) {
          return
        }
        const note = noteOf(request)
        await sendOrFind(
          step,
          () => ConsoleApi.reviewDomainAdmin(id, verdict, note, version),
          async () => {
            const stored = (await loadRequests()).find((one) => one.id === id)
            return stored?.status === verdict && stored.adminNote === note.trim()
          },
        )
        setTypedNotes((last) => ({ ...last, [id]: undefined }))
        // Until the list has been read, the field would go back to the note that this one has replaced.
        const adminNote = note.trim()
        requests.replace(having('all').map((one) => (one.id === id ? { ...one, adminNote } : one)))
        requests.reload()
        return verdict === 'completed' ? '已记录绑定完成，请核对独立域名访问结果' : '处理进度已更新'
      },
      request.id,
    )
  const refresh = () => {
    action.dismiss()
    requests.reload()
  }

  return (
    <div data-domain-admin className="contents">
      <PageHeader
        title="域名申请"
        description="处理用户官网域名和代理商登录域名的绑定、HTTPS 配置进度；平台子域名由系统自动开通，可在此解除"
        actions={
          <Button icon="refresh-cw" disabled={requests.reading} onClick={refresh}>
            刷新
          </Button>
        }
      />
      <Card className="vyr-figures">
        {STATUSES.map((status) => (
          <Stat
            key={status}
            label={LABELS[status]}
            value={requests.data && having(status).length}
          />
        ))}
      </Card>
      <Card>
        <div className="vyr-card-head">
          {[...STATUSES, 'all' as const].map((key) => (
            <Filter key={key} pressed={key === filter} onClick={() => setFilter(key)}>
              {LABELS[key]} {requests.data && having(key).length}
            </Filter>
          ))}
          <SearchBox
            className="ml-auto w-72"
            placeholder="搜索域名、账号、代理商或说明..."
            {...search}
          />
        </div>
        {/* The row that was changed may be far down the page. */}
        <div className="sticky top-(--notice) z-(--z-sticky) border-b border-line bg-card px-5 py-2 empty:hidden">
          <InlineMessage {...action.message} />
        </div>
        {requests.loading && <ListSkeleton />}
        {requests.error && <LoadFailure text={requests.error} onRetry={refresh} />}
        {requests.data && items.length === 0 && (
          <EmptyState
            icon="globe"
            text={filter === 'all' ? '暂无域名绑定申请' : `暂无${LABELS[filter]}的域名申请`}
          />
        )}
        <ul className="vyr-rows is-tall">
          {items.map((request) => (
            <DomainReviewRow
              key={request.id}
              request={request}
              note={noteOf(request)}
              newerNote={newerNote(request, typedNotes[request.id])}
              changing={action.running === request.id}
              locked={action.busy || requests.locked}
              onNote={(text) =>
                setTypedNotes((last) => ({
                  ...last,
                  [request.id]: { text, over: last[request.id]?.over ?? request.adminNote },
                }))
              }
              onReview={(verdict) => void review(request, verdict)}
            />
          ))}
        </ul>
        <PagerBar label="域名申请分页" unit="条申请" disabled={requests.reading} {...pager} />
      </Card>
      {dialog}
    </div>
  )
}

/** What somebody else has noted since the user began to type. */
function newerNote({ adminNote }: DomainRequest, typed: TypedNote | undefined): string {
  return typed && ![typed.over, typed.text.trim()].includes(adminNote) ? adminNote : ''
}

function question(request: DomainRequest, verdict: 'completed' | 'rejected'): ConfirmRequest {
  const { domain, requestType, platformSubdomain } = request
  if (verdict === 'completed') {
    const target = requestType === 'agent_login' ? '代理商登录域名' : '用户官网'
    return {
      message: `确认已在服务器/宝塔完成「${domain}」绑定和 HTTPS 配置？确认后系统会把该域名写入${target}。`,
    }
  }
  const message = platformSubdomain
    ? `确认解除「${domain}」的平台子域名绑定？解除后该地址立即停止访问。`
    : `确认驳回「${domain}」的绑定申请？`
  return { message, danger: true }
}
