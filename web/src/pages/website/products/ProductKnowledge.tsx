import type { ProductKnowledgeItem, WebsiteProduct } from '../../../contracts/website/products.ts'
import { Button } from '../../../ui/controls/Button.tsx'
import { CheckBox } from '../../../ui/controls/CheckBox.tsx'
import { SearchBox } from '../../../ui/controls/SearchBox.tsx'
import { groupSelectionState, toggleGroupSelection } from '../../../ui/lists/group-selection.ts'
import { DEFAULT_PAGE_SIZE, PagerBar } from '../../../ui/lists/ListPagination.tsx'
import { useFilteredPaging } from '../../../ui/lists/use-filtered-paging.ts'
import { PRODUCT_KNOWLEDGE_MAX } from './product-rules.ts'

interface ProductKnowledgeProps {
  row: WebsiteProduct
  knowledge: readonly ProductKnowledgeItem[]
  busy: boolean
  onChange: (knowledgeIds: string[]) => void
  onUnlock: () => void
}

/** The knowledge that a product's page is laid out from. Once built, the choice is locked. */
export function ProductKnowledge({
  row,
  knowledge,
  busy,
  onChange,
  onUnlock,
}: ProductKnowledgeProps) {
  const { generated, knowledgeIds } = row
  const allIds = knowledge.map(({ id }) => id)
  const offered = generated ? knowledge.filter(({ id }) => knowledgeIds.includes(id)) : knowledge
  const { items, search, pager } = useFilteredPaging(
    offered,
    ({ title }) => [title],
    `${generated}`,
  )
  // Deleted entries can't be unticked, so they must not use up the limit.
  const linked = knowledgeIds.filter((id) => allIds.includes(id))
  const toggle = (ids: string[]) =>
    onChange(toggleGroupSelection(linked, ids, PRODUCT_KNOWLEDGE_MAX))

  let nothing = '没有匹配的知识条目'
  if (knowledge.length === 0) nothing = '暂无知识库，请先在品牌知识库中添加'
  else if (offered.length === 0) nothing = '生成时未勾选知识库'

  return (
    <div className="grid min-w-0 grid-cols-1 content-start gap-1.5">
      <div className="vyr-actions">
        <span className="soft dense">
          {generated
            ? '已用于生成产品页的知识库'
            : '选择产品知识库（勾选的知识条目将用于生成该产品页面）'}
        </span>
        {generated && (
          <Button small icon="pencil" kind="quiet" disabled={busy} onClick={onUnlock}>
            更改
          </Button>
        )}
        {!generated && knowledge.length > 0 && (
          <Button small kind="quiet" disabled={busy} onClick={() => toggle(allIds)}>
            {groupSelectionState(linked, allIds) === 'all' ? '取消全选' : '全选'}
          </Button>
        )}
        {offered.length > 0 && (
          <SearchBox
            compact
            className="ml-auto w-40"
            placeholder="搜索知识标题"
            ariaLabel="搜索产品知识库"
            {...search}
          />
        )}
      </div>
      <div className="dense flex max-h-44 flex-wrap overflow-y-auto gap-x-5 gap-y-1 rounded-lg bg-inset px-3 py-2 wrap-anywhere">
        {items.length === 0 && <span className="muted">{nothing}</span>}
        {items.map(({ id, title }) => (
          <CheckBox
            key={id}
            className={generated ? 'text-(--text-2)' : undefined}
            checked={linked.includes(id)}
            disabled={busy || generated}
            onChange={() => toggle([id])}
          >
            {title}
          </CheckBox>
        ))}
      </div>
      {pager.total > DEFAULT_PAGE_SIZE && (
        <PagerBar compact label="产品知识分页" unit="条知识" {...pager} />
      )}
    </div>
  )
}
