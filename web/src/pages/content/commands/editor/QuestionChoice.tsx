import { useState } from 'react'
import type { QuestionRecord } from '../../../../contracts/brand/keywords.ts'
import { matchesDirection, type ContentDirection } from '../../../../domain/content.ts'
import { groupBy } from '../../../../domain/group-by.ts'
import { CheckBox } from '../../../../ui/controls/CheckBox.tsx'
import { SearchBox } from '../../../../ui/controls/SearchBox.tsx'
import { Icon } from '../../../../ui/Icon.tsx'
import { groupSelectionState, toggleGroupSelection } from '../../../../ui/lists/group-selection.ts'
import {
  DEFAULT_PAGE_SIZE,
  PagerBar,
  useLocalPaging,
} from '../../../../ui/lists/ListPagination.tsx'
import { useFilteredPaging } from '../../../../ui/lists/use-filtered-paging.ts'

interface Selection {
  selected: readonly string[]
  onChange: (ids: string[]) => void
}

interface QuestionChoiceProps extends Selection {
  direction: ContentDirection | ''
  /** Nothing until they have been read. */
  questions: readonly QuestionRecord[] | undefined
}

interface KeywordGroup {
  keywordId: string
  title: string
  questions: QuestionRecord[]
}

/** The questions that fit the direction, by keyword. */
export function QuestionChoice({ direction, questions, ...selection }: QuestionChoiceProps) {
  const offered = (questions ?? []).filter((question) =>
    matchesDirection(direction, question.direction),
  )
  const groups = Array.from(
    groupBy(offered, ({ keywordId }) => keywordId),
    ([keywordId, members]) => ({
      keywordId,
      title: members[0]?.keyword || keywordId,
      questions: members,
    }),
  )
  const list = useFilteredPaging(groups, (group) => [
    group.title,
    ...group.questions.map(({ question }) => question),
  ])
  const [expanded, setExpanded] = useState<string[]>([])

  if (groups.length === 0) {
    const nothing = questions ? '该方向暂无提问词，请先在关键词管理中生成' : '提问词尚未读取'
    return <p className="muted dense">{direction ? nothing : '请先选择内容方向'}</p>
  }
  return (
    <div className="grid gap-2">
      <SearchBox
        compact
        {...list.search}
        placeholder="搜索关键词或提问词"
        ariaLabel="搜索提问词选项"
      />
      {list.items.length === 0 && <p className="muted dense">没有匹配的关键词或提问词</p>}
      {list.items.map((group) => (
        <QuestionGroup
          key={group.keywordId}
          {...selection}
          group={group}
          wanted={list.wanted}
          open={list.wanted !== '' || expanded.includes(group.keywordId)}
          onToggle={() => setExpanded(toggleGroupSelection(expanded, [group.keywordId]))}
        />
      ))}
      {list.pager.total > DEFAULT_PAGE_SIZE && (
        <PagerBar compact {...list.pager} label="提问词分组分页" unit="组提问词" />
      )}
    </div>
  )
}

interface QuestionGroupProps extends Selection {
  group: KeywordGroup
  wanted: string
  open: boolean
  onToggle: () => void
}

function QuestionGroup({ group, wanted, open, onToggle, selected, onChange }: QuestionGroupProps) {
  const { title, questions } = group
  const holds = (text: string) => text.toLocaleLowerCase().includes(wanted)
  const matching = holds(title) ? questions : questions.filter(({ question }) => holds(question))
  const paging = useLocalPaging(matching, String(matching.length))
  // The box stands for the whole group, whatever the search hides.
  const ids = questions.map(({ id }) => id)
  const state = groupSelectionState(selected, ids)

  return (
    <div>
      <div className="flex items-center gap-2">
        <CheckBox
          aria-label={`选择${title}全部提问词`}
          checked={state === 'all'}
          mixed={state === 'partial'}
          onChange={() => onChange(toggleGroupSelection(selected, ids))}
        />
        <button
          type="button"
          className="flex min-w-0 flex-1 items-center gap-2 rounded-lg p-1 text-left hover:bg-hover"
          aria-label={`展开${title}`}
          aria-expanded={open}
          onClick={onToggle}
        >
          <b className="min-w-0 flex-1 wrap-anywhere">{title}</b>
          <span className="cap muted">
            {matching.length === ids.length
              ? `${ids.length}个提问词`
              : `匹配 ${matching.length} / ${ids.length} 个`}
          </span>
          <Icon name={open ? 'chevron-down' : 'chevron-right'} size={14} />
        </button>
      </div>
      {open && (
        <div className="grid gap-1.5 py-1 pl-7">
          {paging.items.map(({ id, question }) => (
            <CheckBox
              key={id}
              checked={selected.includes(id)}
              onChange={() => onChange(toggleGroupSelection(selected, [id]))}
            >
              {question}
            </CheckBox>
          ))}
          {paging.totalPages > 1 && (
            <PagerBar compact {...paging} label="分组提问词分页" onPageChange={paging.setPage} />
          )}
        </div>
      )}
    </div>
  )
}
