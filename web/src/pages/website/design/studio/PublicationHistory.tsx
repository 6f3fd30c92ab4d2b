/*
 * Lists the published revisions with search and paging, and offers to bring one back as a draft.
 * The paging hook takes the full list and supplies the props of the search box, the rows to draw
 * and the props of the pager, so the three stay in step. Restoring itself is left to the parent,
 * which receives the revision's id.
 */
import { localTime } from '../../../../domain/time/local-time.ts'
import { Button } from '../../../../ui/controls/Button.tsx'
import { SearchBox } from '../../../../ui/controls/SearchBox.tsx'
import { Card } from '../../../../ui/layout/Card.tsx'
import { PagerBar } from '../../../../ui/lists/ListPagination.tsx'
import { useFilteredPaging } from '../../../../ui/lists/use-filtered-paging.ts'
import { EmptyState } from '../../../../ui/status/EmptyState.tsx'
import type { DesignReply } from '../model/design-reply.ts'

/**
 * Derived from the reply's own list, so it follows when the reply's type changes.
 */
type Revision = DesignReply['revisions'][number]

interface PublicationHistoryProps {
  revisions: Revision[]
  disabled: boolean
  onRestore: (id: Revision['id']) => void
}

export function PublicationHistory({ revisions, disabled, onRestore }: PublicationHistoryProps) {
  // The time is searched in the form in which the row shows it, so what the user reads can be
  // typed in. The id is a search term too, though the row doesn't show it.
  const list = useFilteredPaging(revisions, (one) => [localTime(one.created_at), String(one.id)])
  return (
    <Card
      title="发布历史与一键回滚"
      description="自动保留最近 20 个已发布版本。恢复到草稿后可先核对预览再决定是否发布，不收生成算力。"
      actions={
        <SearchBox
          compact
          {...list.search}
          placeholder="按时间或版本 ID 搜索"
          ariaLabel="搜索发布历史"
        />
      }
    >
      {list.items.length === 0 && <EmptyState icon="search" text="没有匹配的发布版本" />}
      <ul className="vyr-rows">
        {list.items.map((revision) => (
          <li key={revision.id} className="flex items-center justify-between">
            <span className="num">{localTime(revision.created_at)}</span>
            <Button small disabled={disabled} onClick={() => onRestore(revision.id)}>
              恢复为草稿
            </Button>
          </li>
        ))}
      </ul>
      <PagerBar {...list.pager} label="发布历史分页" unit="个版本" />
    </Card>
  )
}
