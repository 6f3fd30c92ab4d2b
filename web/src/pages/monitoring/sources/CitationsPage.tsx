import { useMemo, useState } from 'react'
import { useSearchParams } from 'react-router'
import { ConsoleApi } from '../../../api/index.ts'
import { readCitationStats } from '../../../contracts/monitoring/answer-sources.ts'
import { Button } from '../../../ui/controls/Button.tsx'
import { useConfirm } from '../../../ui/dialogs/ConfirmDialog.tsx'
import { useSessionIdentity } from '../../../ui/hooks/session-identity.ts'
import { useAction } from '../../../ui/hooks/use-action.ts'
import { useResource } from '../../../ui/hooks/use-resource.ts'
import { Card } from '../../../ui/layout/Card.tsx'
import { PageHeader } from '../../../ui/layout/PageHeader.tsx'
import { toggleGroupSelection } from '../../../ui/lists/group-selection.ts'
import { PagerBar, useLocalPaging } from '../../../ui/lists/ListPagination.tsx'
import { ListSkeleton } from '../../../ui/lists/ListSkeleton.tsx'
import { EmptyState } from '../../../ui/status/EmptyState.tsx'
import { InlineMessage } from '../../../ui/status/InlineMessage.tsx'
import { CITATION_ATTRIBUTION_NOTICE } from '../shared/evidence/citation-attribution.tsx'
import { LibraryStats } from '../shared/library-kit.tsx'
import {
  citationFilterOver,
  NO_FILTER,
  recordIdsOf,
  type CitationFilter,
} from './citation-filter.ts'
import { CitationFilters } from './CitationFilters.tsx'
import { CitationSourceRow } from './CitationSourceRow.tsx'
import { deleteCitationRecords } from './delete-citation-records.ts'

const NO_STATS = readCitationStats({})

const FIGURES = [
  ['引用次数', 'totalCitations', 'primary'],
  ['自家官网引用', 'ownCitationCount', 'cyan'],
  ['第三方引用', 'thirdPartyCitationCount', 'amber'],
  ['来源地址', 'uniqueSourceCount', 'cyan'],
  ['方向分类', 'groupCount', 'amber'],
  ['自定义提问引用', 'customCitationCount', 'violet'],
] as const

/** Every address that the engines have cited. The page starts anew for each question it is sent to. */
export function CitationsPage() {
  const question = useSearchParams()[0].get('question') ?? ''
  return <Citations key={`${useSessionIdentity()} ${question}`} question={question} />
}

function Citations({ question }: { question: string }) {
  const reading = useResource('citations', () => ConsoleApi.citationStats().then(readCitationStats))
  const stats = (!reading.error && reading.data) || NO_STATS
  const [filter, setFilter] = useState({ ...NO_FILTER, search: question })
  const [selectedIds, setSelectedIds] = useState<string[]>([])
  const action = useAction([reading])
  const { confirm, dialog } = useConfirm()
  const locked = action.busy || reading.locked

  const applyFilter = useMemo(() => citationFilterOver(stats.sources), [stats])
  const shown = useMemo(() => applyFilter(filter), [applyFilter, filter])
  const paging = useLocalPaging(shown, JSON.stringify(filter))
  const isSelected = new Set(selectedIds)
  const selected = shown.filter(({ id }) => isSelected.has(id))
  const recordIds = recordIdsOf(selected)

  const changeFilter = (changes: Partial<CitationFilter>) => {
    setFilter({ ...filter, ...changes })
    setSelectedIds([])
  }
  const toggle = (ids: string[]) => setSelectedIds(toggleGroupSelection(selectedIds, ids))
  const reload = () => {
    setSelectedIds([])
    reading.reload()
  }
  const remove = () =>
    void action.run('删除未完成', async (step, signal) => {
      const message = `删除所选 ${selected.length} 个来源的 ${recordIds.length} 条引用记录？`
      const request = { title: '批量删除引用记录', message, confirmLabel: '确认删除', danger: true }
      if (!(await step(() => confirm(request)))) return
      try {
        await deleteCitationRecords(recordIds, step, signal)
      } finally {
        reload()
      }
    })

  return (
    <>
      <PageHeader
        title="AI引用源"
        description="按提问词方向统计 AI 回答引用过的来源地址"
        actions={
          <Button icon="refresh-cw" disabled={action.busy || reading.loading} onClick={reload}>
            刷新
          </Button>
        }
      />
      <InlineMessage {...action.message} onDismiss={action.dismiss} />
      <InlineMessage ok={false} text={reading.error} />
      <LibraryStats
        columns={6}
        items={FIGURES.map(([label, counter, accent]) => [
          label,
          stats === NO_STATS ? undefined : stats.count(counter),
          accent,
        ])}
      />
      <CitationFilters
        stats={stats}
        filter={filter}
        count={stats === NO_STATS ? '—' : `${shown.length}/${stats.sources.length}`}
        onChange={changeFilter}
      />
      <Card>
        <div className="vyr-subbar">
          <Button
            small
            disabled={locked || shown.length === 0}
            onClick={() => toggle(shown.map(({ id }) => id))}
          >
            {shown.length > 0 && selected.length === shown.length ? '取消全选' : '全选当前列表'}
          </Button>
          <span className="soft num mr-auto">
            已选 {selected.length} 个来源 · {recordIds.length} 条记录
          </span>
          <Button
            small
            soft
            kind="danger"
            icon="trash-2"
            disabled={locked || recordIds.length === 0}
            onClick={remove}
          >
            批量删除
          </Button>
        </div>
        {reading.loading && <ListSkeleton label="正在加载引用源" />}
        {reading.error && <EmptyState failed text="加载失败，请点击刷新重试" />}
        {stats !== NO_STATS && shown.length === 0 && (
          <EmptyState
            icon="link-2"
            text={stats.sources.length > 0 ? '暂无匹配的引用源地址数据' : '暂无引用源地址数据'}
          />
        )}
        <ul className="vyr-rows is-tall">
          {paging.items.map((source) => (
            <CitationSourceRow
              key={`${source.direction} ${source.id}`}
              source={source}
              selected={isSelected.has(source.id)}
              locked={locked}
              onToggle={() => toggle([source.id])}
            />
          ))}
        </ul>
        <PagerBar {...paging.pager} label="引用源分页" unit="个来源" disabled={locked} />
      </Card>
      <p className="cap muted">{CITATION_ATTRIBUTION_NOTICE}</p>
      {dialog}
    </>
  )
}
