import { useState } from 'react'
import { Button } from '../../../ui/controls/Button.tsx'
import { SearchBox } from '../../../ui/controls/SearchBox.tsx'
import { Card } from '../../../ui/layout/Card.tsx'
import { groupSelectionState, toggleGroupSelection } from '../../../ui/lists/group-selection.ts'
import { PagerBar } from '../../../ui/lists/ListPagination.tsx'
import { useFilteredPaging } from '../../../ui/lists/use-filtered-paging.ts'
import { EmptyState } from '../../../ui/status/EmptyState.tsx'
import { KeptRequestNote } from '../../../ui/status/KeptRequestNote.tsx'
import type { MonitorPrice } from '../shared/use-monitor-price.ts'
import type { LibraryKeyword } from './library-data.ts'
import { QuestionRow } from './QuestionRow.tsx'
import type { MonitorLibrary } from './use-monitor-library.ts'

const NO_KEYWORD = '选择左侧关键词查看提问词'

export function QuestionPanel({
  library,
  keyword,
}: {
  library: MonitorLibrary
  keyword?: LibraryKeyword
}) {
  const { ticked, busy, submitting } = library
  const questions = keyword?.questions ?? []
  const list = useFilteredPaging(questions, ({ question }) => [question])
  const matching = list.matching.map(({ id }) => id)
  const [expandedId, setExpandedId] = useState('')
  return (
    <Card
      data-monitor-progress
      title="监控提问词进度"
      description={keyword ? `${keyword.keyword} · 每个提问词独立下发、执行和回传结果` : NO_KEYWORD}
      actions={
        <>
          <span className="dense soft num" role="status">
            已选 {ticked.length} 个
          </span>
          <Button
            kind="primary"
            icon="send"
            title="提交免费；实际单价在客户端领取时确定"
            data-monitor-submit
            busy={submitting}
            disabled={!library.canSubmit}
            onClick={library.submit}
          >
            {submitting ? '提交中' : '提交桌面端'}
          </Button>
        </>
      }
    >
      {library.isOrderOpen && (
        <KeptRequestNote
          className="mx-5 mt-4"
          place="提问词进度"
          disabled={busy}
          onForget={library.forgetOrder}
        />
      )}
      <PriceLines price={library.price} busy={busy} />
      {questions.length > 0 && (
        <div className="vyr-subbar">
          <SearchBox
            compact
            className="w-60"
            placeholder="搜索当前关键词下的提问词"
            {...list.search}
          />
          {matching.length > 0 && (
            <Button
              small
              kind="quiet"
              disabled={busy || library.ticksLocked}
              onClick={() => library.setTicked(toggleGroupSelection(ticked, matching))}
            >
              {groupSelectionState(ticked, matching) === 'all'
                ? '取消全选当前关键词'
                : '全选当前关键词'}
            </Button>
          )}
        </div>
      )}
      {!keyword && (
        <div data-monitor-empty>
          <EmptyState icon="tag" text={NO_KEYWORD} />
        </div>
      )}
      {keyword && matching.length === 0 && (
        <EmptyState
          icon="search"
          text={questions.length > 0 ? '没有匹配的提问词' : '该关键词暂无提问词'}
        />
      )}
      <div className="grid grid-flow-dense grid-cols-1 wide:grid-cols-2">
        {list.items.map((question) => (
          <QuestionRow
            key={question.id}
            {...question}
            library={library}
            expanded={question.id === expandedId}
            onToggle={() => setExpandedId(question.id === expandedId ? '' : question.id)}
          />
        ))}
      </div>
      <div className="-mt-px border-line not-empty:border-t">
        <PagerBar label="监控提问词分页" unit="条提问词" {...list.pager} />
      </div>
    </Card>
  )
}

function PriceLines({ price, busy }: { price: MonitorPrice; busy: boolean }) {
  return (
    <div className="vyr-subbar gap-y-0" data-monitor-price>
      <span role="status">
        {price.loading && '正在读取当前单价…'}
        {!price.loading && price.unitCost === null && (
          <span className="text-warning">暂时无法确认监控单价，请刷新后提交。</span>
        )}
        {price.unitCost !== null && `当前参考单价：${price.unitCost} 算力/提问词`}
      </span>
      <Button
        small
        kind="quiet"
        icon="refresh-cw"
        data-monitor-price-refresh
        disabled={busy || price.loading}
        onClick={() => void price.refresh()}
      >
        刷新单价
      </Button>
      <p className="cap muted w-full">
        提交免费，实际单价在客户端领取时确定；每个提问词首次成功回传扣一次，多个引擎不重复扣费，全部失败不扣费。
      </p>
    </div>
  )
}
