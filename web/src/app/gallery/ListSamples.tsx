import { useState } from 'react'
import { Button, IconButton } from '../../ui/controls/Button.tsx'
import { Card } from '../../ui/layout/Card.tsx'
import { CheckBox } from '../../ui/controls/CheckBox.tsx'
import { Chip } from '../../ui/status/Chip.tsx'
import { DataTable, type Column } from '../../ui/lists/DataTable.tsx'
import { EmptyState } from '../../ui/status/EmptyState.tsx'
import { groupSelectionState, toggleGroupSelection } from '../../ui/lists/group-selection.ts'
import { PagerBar, useLocalPaging } from '../../ui/lists/ListPagination.tsx'
import { ListSkeleton } from '../../ui/lists/ListSkeleton.tsx'
import { PageHeader } from '../../ui/layout/PageHeader.tsx'
import { SearchBox } from '../../ui/controls/SearchBox.tsx'
import { SelectionBar } from '../../ui/lists/SelectionBar.tsx'
import { Stat } from '../../ui/status/Stat.tsx'

interface Question {
  id: string
  text: string
  keyword: string
  reached: boolean
  articles: number
}

const QUESTIONS: Question[] = Array.from({ length: 128 }, (_, index) => ({
  id: `question-${index + 1}`,
  text:
    index === 2
      ? '适合三口之家长期使用、滤芯容易更换、废水比低而且安装在厨下不占地方的净水器有哪些值得考虑？'
      : `净水器滤芯多久换一次比较合适？（${index + 1}）`,
  keyword: index % 3 ? '家用净水器' : '商用直饮机',
  reached: index % 4 === 0,
  articles: (index * 7) % 19,
}))

/** A whole list page: header, figures, toolbar, rows, pager, and the bar for what is selected. */
export function ListSamples() {
  const [search, setSearch] = useState('')
  const [selected, setSelected] = useState<string[]>([])
  const matching = QUESTIONS.filter((question) => question.text.includes(search))
  const paging = useLocalPaging(matching, search)

  const pageIds = paging.items.map((question) => question.id)
  const pageState = groupSelectionState(selected, pageIds)
  const columns: Column<Question>[] = [
    {
      title: '选择',
      width: 48,
      head: (
        <CheckBox
          aria-label="全选当前页提问词"
          checked={pageState === 'all'}
          mixed={pageState === 'partial'}
          onChange={() => setSelected(toggleGroupSelection(selected, pageIds))}
        />
      ),
      render: ({ id, text }) => (
        <CheckBox
          aria-label={`选择提问词 ${text}`}
          checked={selected.includes(id)}
          onChange={() => setSelected(toggleGroupSelection(selected, [id]))}
        />
      ),
    },
    { title: '提问词', long: true, render: ({ text }) => text },
    { title: '归属关键词', render: ({ keyword }) => <span className="soft">{keyword}</span> },
    {
      title: '状态',
      render: ({ reached }) =>
        reached ? <Chip tone="success">目标达成</Chip> : <Chip>未达成</Chip>,
    },
    { title: '文章数', end: true, render: ({ articles }) => articles },
    {
      title: '操作',
      end: true,
      render: ({ text }) => (
        <>
          <IconButton icon="pencil" label={`编辑 ${text}`} />
          <IconButton icon="trash-2" label={`删除 ${text}`} />
        </>
      ),
    },
  ]

  return (
    <div className="grid gap-4 pt-4">
      <PageHeader
        title="提问词列表"
        description="查看关键词下沉淀的提问词，以及关联文章数量"
        actions={
          <Button kind="primary" icon="plus">
            添加提问词
          </Button>
        }
      />
      <Card className="vyr-figures">
        <Stat label="提问词" value="128" />
        <Stat label="相关文章" value="346" note="本周新增 12 篇" />
        <Stat label="相关竞品" value="41" />
        <Stat label="引用源" note="尚未统计" />
      </Card>
      <Card
        actions={<SearchBox value={search} onChange={setSearch} placeholder="搜索提问词" compact />}
      >
        {matching.length === 0 ? (
          <EmptyState icon="file-question" text="没有匹配的提问词">
            <Button onClick={() => setSearch('')}>清空筛选</Button>
          </EmptyState>
        ) : (
          <DataTable
            label="提问词列表"
            columns={columns}
            rows={paging.items}
            rowKey={(question) => question.id}
            rowProps={({ id }) => ({
              className: selected.includes(id) ? 'is-selected' : undefined,
            })}
          />
        )}
        <PagerBar {...paging.pager} label="提问词分页" unit="条提问词" />
      </Card>
      <Card title="正在加载的图库">
        <ListSkeleton variant="grid" />
      </Card>
      {selected.length > 0 && (
        <SelectionBar summary={`已选 ${selected.length} 条`}>
          <Button kind="quiet" onClick={() => setSelected([])}>
            取消选择
          </Button>
          <Button kind="danger">批量删除</Button>
        </SelectionBar>
      )}
    </div>
  )
}
