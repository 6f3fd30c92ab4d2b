import { useState } from 'react'
import type { PublishTaskRecord } from '../../../contracts/publishing/publishing-task.ts'
import { stepsUntil } from '../../../session/session-scope.ts'
import { Button } from '../../../ui/controls/Button.tsx'
import { useResource } from '../../../ui/hooks/use-resource.ts'
import { Card } from '../../../ui/layout/Card.tsx'
import { useLocalPaging } from '../../../ui/lists/ListPagination.tsx'
import { ListSkeleton } from '../../../ui/lists/ListSkeleton.tsx'
import { EmptyState } from '../../../ui/status/EmptyState.tsx'
import { LoadFailure } from '../../../ui/status/LoadFailure.tsx'
import { LocalPager } from '../controls/LocalPager.tsx'
import { readFullRecords } from '../data/full-reads.ts'
import { agreesWithRow, type RecordIndexRow } from '../data/list-indexes.ts'
import type { WorkspaceData } from '../data/use-workspace-data.ts'
import { PublicationRecordCard, type CardContext } from '../record-card/PublicationRecordCard.tsx'

interface RecordListProps {
  rows: readonly RecordIndexRow[]
  listing: WorkspaceData
  cards: CardContext
  /** The first page is shown again when it changes. */
  resetKey: string
}

export function RecordList({ rows, listing, cards, resetKey }: RecordListProps) {
  const paging = useLocalPaging(rows, resetKey)
  const pager = { paging, label: '发布记录分页', disabled: listing.loading }
  return (
    <section className="grid gap-3" aria-label="发布记录列表" data-paged-list tabIndex={-1}>
      <LocalPager {...pager} above />
      {listing.index ? (
        <RecordPageDetails rows={paging.items} cards={cards} />
      ) : (
        <Cards records={recordsOf(paging.items, listing.tasks)} {...cards} />
      )}
      <LocalPager {...pager} />
    </section>
  )
}

/** Stands in place of cards. A list that couldn't be read is not called empty. */
export function NoRecords({
  listing,
  loadingText,
  text,
}: {
  listing: WorkspaceData
  loadingText: string
  text: string
}) {
  if (!listing.loaded && !listing.loading) return null
  return (
    <Card>
      {listing.loading ? (
        <ListSkeleton label={loadingText} />
      ) : (
        <EmptyState icon="file-text" text={text} />
      )}
    </Card>
  )
}

/** Reads the records of one page of the index. Where the two disagree, neither is shown. */
function RecordPageDetails({
  rows,
  cards,
}: {
  rows: readonly RecordIndexRow[]
  cards: CardContext
}) {
  const ids = rows.map(({ id }) => id)
  const { data, error, locked, reload } = useResource(JSON.stringify(rows), (signal) =>
    readFullRecords(ids, stepsUntil(signal)),
  )
  // A running task changes its row every few seconds. The cards stay while they are read again.
  const [last, setLast] = useState<PublishTaskRecord[]>([])
  const agrees =
    data?.length === rows.length &&
    data.every((record, index) => agreesWithRow(record, rows[index]!))
  if (agrees && data !== last) setLast(data)

  if (agrees) return <Cards records={data} {...cards} />
  if (error)
    return (
      <Card>
        <LoadFailure text="记录详情加载失败，请重试。" retryLabel="重新读取本页" onRetry={reload} />
      </Card>
    )
  const known = recordsOf(rows, last)
  if (!data && known.length > 0) return <Cards records={known} {...cards} disabled />
  return (
    <Card>
      {data && !locked ? (
        <EmptyState icon="hourglass" text="记录状态已变化，正在等待同步。">
          <Button onClick={reload}>重新读取本页</Button>
        </EmptyState>
      ) : (
        <ListSkeleton label="正在加载本页记录…" />
      )}
    </Card>
  )
}

function recordsOf(rows: readonly RecordIndexRow[], records: readonly PublishTaskRecord[]) {
  return rows.flatMap((row) => records.find(({ id }) => id === row.id) ?? [])
}

function Cards({ records, ...context }: CardContext & { records: readonly PublishTaskRecord[] }) {
  return records.map((task) => <PublicationRecordCard key={task.id} task={task} {...context} />)
}
