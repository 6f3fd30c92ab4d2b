import { useMemo, useState } from 'react'
import type { PublishTaskRecord } from '../../../contracts/publishing/publishing-task.ts'
import { platformDisplayName } from '../../../domain/platform-catalogue.ts'
import { Button } from '../../../ui/controls/Button.tsx'
import { Select } from '../../../ui/controls/Field.tsx'
import { SearchBox } from '../../../ui/controls/SearchBox.tsx'
import { Card } from '../../../ui/layout/Card.tsx'
import { useLocalPaging } from '../../../ui/lists/ListPagination.tsx'
import { EmptyState } from '../../../ui/status/EmptyState.tsx'
import { LocalPager } from '../controls/LocalPager.tsx'
import type { WorkspaceData } from '../data/use-workspace-data.ts'
import { PublicationRecordCard, type CardContext } from '../record-card/PublicationRecordCard.tsx'
import { NoRecords } from '../records/RecordList.tsx'
import { instantOf } from '../tasks/task-times.ts'

/** Every task that was given a time, the latest first. */
export function ScheduledView({ listing, cards }: { listing: WorkspaceData; cards: CardContext }) {
  const [search, setSearch] = useState('')
  const [platform, setPlatform] = useState('all')
  const tasks = useMemo(
    () => listing.tasks.toSorted((a, b) => instantOf(b.scheduledAt) - instantOf(a.scheduledAt)),
    [listing.tasks],
  )
  const wanted = search.trim().toLowerCase()
  const shown = tasks.filter(
    (task) => (platform === 'all' || task.platformKey === platform) && mentions(task, wanted),
  )
  const paging = useLocalPaging(shown, `${platform}|${wanted}`)
  const clear = () => {
    setSearch('')
    setPlatform('all')
  }

  if (tasks.length === 0)
    return <NoRecords listing={listing} loadingText="正在加载排期" text="暂无排期内容" />
  return (
    <section className="grid gap-3" aria-label="已排期发布" data-paged-list tabIndex={-1}>
      <div className="vyr-actions">
        <SearchBox
          placeholder="按文章标题、账号或平台搜索"
          ariaLabel="搜索已排期发布"
          value={search}
          onChange={setSearch}
        />
        <Select
          id="scheduled-platform"
          className="w-auto"
          aria-label="发布平台"
          value={platform}
          onChange={(event) => setPlatform(event.target.value)}
        >
          <option value="all">全部平台</option>
          {[...new Set(tasks.map(({ platformKey }) => platformKey))].map((key) => (
            <option key={key} value={key}>
              {platformDisplayName(key)}
            </option>
          ))}
        </Select>
        {(search !== '' || platform !== 'all') && (
          <Button kind="quiet" onClick={clear}>
            清空筛选
          </Button>
        )}
      </div>
      {paging.items.map((task) => (
        <PublicationRecordCard key={task.id} task={task} {...cards} />
      ))}
      {shown.length === 0 && (
        <Card>
          <EmptyState icon="search" text="没有匹配的排期任务。">
            <Button onClick={clear}>重置筛选条件</Button>
          </EmptyState>
        </Card>
      )}
      <LocalPager paging={paging} label="已排期发布分页" unit="条排期" />
    </section>
  )
}

function mentions(
  { title, accountName, articleId, platformKey }: PublishTaskRecord,
  wanted: string,
): boolean {
  const texts = [title, accountName, articleId, platformDisplayName(platformKey)]
  return texts.some((text) => text.toLowerCase().includes(wanted))
}
