import { useMemo, useState } from 'react'
import { Link } from 'react-router'
import { ConsoleApi } from '../../../api/index.ts'
import type { KeywordRecord } from '../../../contracts/brand/keywords.ts'
import { asObject, ensure, textOr } from '../../../contracts/readers.ts'
import { Select } from '../../../ui/controls/Field.tsx'
import { SearchBox } from '../../../ui/controls/SearchBox.tsx'
import { useConfirm } from '../../../ui/dialogs/ConfirmDialog.tsx'
import { useAction } from '../../../ui/hooks/use-action.ts'
import { Icon } from '../../../ui/Icon.tsx'
import { Card } from '../../../ui/layout/Card.tsx'
import { PageHeader } from '../../../ui/layout/PageHeader.tsx'
import { PagerBar } from '../../../ui/lists/ListPagination.tsx'
import { ListSkeleton } from '../../../ui/lists/ListSkeleton.tsx'
import { useFilteredPaging } from '../../../ui/lists/use-filtered-paging.ts'
import { EmptyState } from '../../../ui/status/EmptyState.tsx'
import { InlineMessage } from '../../../ui/status/InlineMessage.tsx'
import { LoadFailure } from '../../../ui/status/LoadFailure.tsx'
import { Stat } from '../../../ui/status/Stat.tsx'
import { figureText } from '../figure-text.ts'
import { WordLibraryClear } from '../library-clear/WordLibraryClear.tsx'
import { countByKeyword } from '../questions/question-list.ts'
import { useKeywords, useQuestions } from '../use-word-lists.ts'
import { KeywordTable } from './KeywordTable.tsx'

/** The industry keywords of a brand, each of which owns questions. */
export function KeywordsPage() {
  const keywords = useKeywords()
  const questions = useQuestions()
  const lists = [keywords, questions]
  const reload = () => lists.forEach((list) => list.reload())
  const action = useAction(lists)
  const { confirm, dialog } = useConfirm()
  const [status, setStatus] = useState('all')

  const all = keywords.data ?? []
  const list = useFilteredPaging(
    all.filter((keyword) => status === 'all' || keyword.status === status),
    ({ keyword, longTailKeywords }) => [keyword, ...longTailKeywords.map(({ q }) => q)],
    status,
  )
  const counts = useMemo(() => questions.data && countByKeyword(questions.data), [questions.data])
  const questionCount = ({ id, longTailKeywords }: KeywordRecord) =>
    counts ? (counts.get(id) ?? 0) : longTailKeywords.length
  const total = (count: (keyword: KeywordRecord) => number) =>
    figureText(keywords.data?.reduce((sum, one) => sum + count(one), 0))

  const remove = ({ id, keyword }: KeywordRecord) =>
    action.run('删除关键词失败', async (step) => {
      const check = asObject(await step(() => ConsoleApi.deleteCheckKeyword(id)))
      ensure(check.canDelete === true, textOr(check.message, '该关键词仍被引用，无法删除'))
      const question = { title: '删除行业关键词', message: `删除行业关键词“${keyword}”？` }
      if (!(await step(() => confirm({ ...question, confirmLabel: '确认删除', danger: true }))))
        return
      await step(() => ConsoleApi.deleteKeyword(id))
      reload()
    })

  return (
    <>
      <PageHeader
        title="行业关键词管理"
        description="管理行业关键词，AI自动生成提问词驱动内容优化"
        actions={
          <>
            <WordLibraryClear initialScope="keywords" disabled={action.busy} lists={lists} />
            <Link className="vyr-btn-primary" to="/brand-keywords/add">
              <Icon name="plus" />
              添加关键词
            </Link>
          </>
        }
      />
      {dialog}
      <InlineMessage {...action.message} onDismiss={action.dismiss} />
      {!keywords.error && (
        <InlineMessage text={questions.error} ok={false} onReadAgain={questions.reload} />
      )}
      <Card className="vyr-figures" aria-label="概览">
        <Stat label="总关键词" value={total(() => 1)} />
        <Stat label="活跃关键词" value={total((keyword) => Number(keyword.status === 'active'))} />
        <Stat label="总内容生成" value={total(({ contentCount }) => contentCount)} />
        <Stat label="总提问词" value={total(questionCount)} />
      </Card>
      <Card>
        <div className="vyr-card-head">
          <SearchBox {...list.search} placeholder="搜索行业关键词或关联词" />
          <Select
            aria-label="关键词状态"
            value={status}
            onChange={(event) => setStatus(event.target.value)}
          >
            <option value="all">全部状态</option>
            <option value="active">优化中</option>
            <option value="paused">已暂停</option>
          </Select>
        </div>
        {keywords.loading && <ListSkeleton count={6} label="正在加载行业关键词" />}
        {keywords.error && <LoadFailure text={keywords.error} onRetry={reload} />}
        {keywords.data && list.items.length === 0 && (
          <EmptyState
            icon="tag"
            text={all.length ? '没有匹配的行业关键词' : '暂无行业关键词，点击“添加关键词”开始创建'}
          />
        )}
        {list.items.length > 0 && (
          <KeywordTable
            keywords={list.items}
            questionCount={questionCount}
            locked={action.busy || keywords.locked}
            onDelete={(keyword) => void remove(keyword)}
          />
        )}
        <PagerBar {...list.pager} label="行业关键词分页" unit="个关键词" />
      </Card>
    </>
  )
}
