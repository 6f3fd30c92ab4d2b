import { useState } from 'react'
import { Link } from 'react-router'
import { path } from '../../../api/call.ts'
import { ConsoleApi } from '../../../api/index.ts'
import type { KnowledgeRecord, KnowledgeSummary } from '../../../contracts/brand/knowledge.ts'
import { KNOWLEDGE_CATEGORIES, knowledgeCategoryLabel } from '../../../domain/brand-data.ts'
import { IconButton } from '../../../ui/controls/Button.tsx'
import { Filter } from '../../../ui/controls/Filter.tsx'
import { SearchBox } from '../../../ui/controls/SearchBox.tsx'
import { useConfirm } from '../../../ui/dialogs/ConfirmDialog.tsx'
import { useAction } from '../../../ui/hooks/use-action.ts'
import { useResource } from '../../../ui/hooks/use-resource.ts'
import { Icon } from '../../../ui/Icon.tsx'
import { Card } from '../../../ui/layout/Card.tsx'
import { PageHeader } from '../../../ui/layout/PageHeader.tsx'
import { PagerBar } from '../../../ui/lists/ListPagination.tsx'
import { ListSkeleton } from '../../../ui/lists/ListSkeleton.tsx'
import { useFilteredPaging } from '../../../ui/lists/use-filtered-paging.ts'
import { Chip } from '../../../ui/status/Chip.tsx'
import { EmptyState } from '../../../ui/status/EmptyState.tsx'
import { InlineMessage } from '../../../ui/status/InlineMessage.tsx'
import { LoadFailure } from '../../../ui/status/LoadFailure.tsx'
import { KnowledgeDetailDialog } from './KnowledgeDetailDialog.tsx'
import { KnowledgeHelp } from './KnowledgeHelp.tsx'

/** The service cuts a preview here. */
const PREVIEW_LENGTH = 200

/** The facts from which a brand's articles are written. */
export function KnowledgePage() {
  const items = useResource('knowledge', () => ConsoleApi.knowledgeSummaries())
  const action = useAction([items])
  const { confirm, dialog } = useConfirm()
  const [category, setCategory] = useState('')
  const [opened, setOpened] = useState<KnowledgeRecord>()

  const all = items.data ?? []
  const inCategory = (key: string) => all.filter((item) => key === '' || item.category === key)
  const list = useFilteredPaging(
    inCategory(category),
    ({ title, source, contentPreview }) => [`${title} ${source} ${contentPreview}`],
    category,
  )
  const categories = KNOWLEDGE_CATEGORIES.filter(({ key }) => inCategory(key).length > 0)
  const locked = action.busy || items.locked

  const open = (id: string) =>
    action.look('读取知识详情失败', async (step) => {
      setOpened(await step(() => ConsoleApi.knowledgeById(id)))
    })
  const remove = ({ id, title }: KnowledgeSummary) =>
    action.run('删除知识失败', async (step) => {
      const question = { title: '删除知识条目', message: `确定删除知识“${title}”？` }
      if (!(await step(() => confirm({ ...question, confirmLabel: '确认删除', danger: true }))))
        return
      await step(() => ConsoleApi.deleteKnowledge(id))
      items.reload()
    })

  return (
    <>
      <PageHeader
        title="品牌知识库"
        description="添加产品特性、核心优势、使用场景等信息，AI生成内容时会深入理解并自然融入文章"
        actions={
          <Link className="vyr-btn-primary" to="/brand-knowledge/add">
            <Icon name="plus" />
            添加知识
          </Link>
        }
      />
      {dialog}
      <InlineMessage {...action.message} onDismiss={action.dismiss} />
      {opened && <KnowledgeDetailDialog item={opened} onClose={() => setOpened(undefined)} />}
      <Card>
        <div className="vyr-card-head">
          <div className="vyr-actions flex-1 basis-80">
            {[{ key: '', label: '全部' }, ...categories].map(({ key, label }) => (
              <Filter key={key} pressed={key === category} onClick={() => setCategory(key)}>
                {label} {items.data && inCategory(key).length}
              </Filter>
            ))}
          </div>
          <SearchBox {...list.search} placeholder="搜索知识条目..." />
        </div>
        {items.loading && <ListSkeleton label="正在加载品牌知识库" />}
        {items.error && <LoadFailure text={items.error} onRetry={items.reload} />}
        {items.data && list.items.length === 0 && (
          <EmptyState
            icon="book-open"
            text={
              list.wanted || category
                ? '没有匹配的知识条目'
                : '暂无知识条目，点击“添加知识”开始创建'
            }
          />
        )}
        <ul className="vyr-rows is-tall">
          {list.items.map((item) => (
            <li key={item.id}>
              <Summary item={item} />
              <div className="vyr-row-actions">
                <IconButton
                  icon="eye"
                  title="查看知识详情"
                  label={`查看知识：${item.title}`}
                  disabled={locked}
                  onClick={() => void open(item.id)}
                />
                <Link
                  className="vyr-icon-btn"
                  title="编辑知识"
                  aria-label={`编辑知识：${item.title}`}
                  to={path`/brand-knowledge/add?edit=${item.id}`}
                >
                  <Icon name="pencil" />
                </Link>
                <IconButton
                  icon="trash-2"
                  label={`删除知识：${item.title}`}
                  disabled={locked}
                  onClick={() => void remove(item)}
                />
              </div>
            </li>
          ))}
        </ul>
        <PagerBar {...list.pager} label="品牌知识库分页" unit="条知识" />
      </Card>
      <KnowledgeHelp />
    </>
  )
}

function Summary({ item }: { item: KnowledgeSummary }) {
  const { category, title, contentPreview, source } = item
  return (
    <div className="grid min-w-0 flex-1 grid-cols-1 gap-0.5">
      <div className="flex items-center gap-2">
        <Chip>{knowledgeCategoryLabel(category)}</Chip>
        <b className="truncate" title={title}>
          {title}
        </b>
      </div>
      <p className="soft dense line-clamp-2 wrap-anywhere">
        {contentPreview || '打开详情可查看正文与配图'}
        {contentPreview.length >= PREVIEW_LENGTH && '...'}
      </p>
      {source && <p className="cap muted truncate">来源：{source}</p>}
    </div>
  )
}
