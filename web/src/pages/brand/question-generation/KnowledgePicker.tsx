import type { KnowledgeChoice } from '../../../contracts/brand/knowledge.ts'
import { knowledgeCategoryLabel } from '../../../domain/brand-data.ts'
import { Card } from '../../../ui/layout/Card.tsx'
import { PickList, ToggleAll } from '../../../ui/lists/PickList.tsx'
import { Chip } from '../../../ui/status/Chip.tsx'

const LIMIT = 20

interface KnowledgePickerProps {
  options: readonly KnowledgeChoice[]
  selected: readonly string[]
  onChange: (ids: string[]) => void
}

export function KnowledgePicker({ options, ...choice }: KnowledgePickerProps) {
  const count = choice.selected.length
  const tools = () => (
    <>
      <ToggleAll {...choice} group={options.map(({ id }) => id)} limit={LIMIT} />
      {count > 0 && <span className="soft dense">已选 {count}</span>}
      {count >= LIMIT && <Chip tone="warning">已达上限</Chip>}
    </>
  )

  return (
    <Card
      padded
      title="2 选择企业知识（可选）"
      description="勾选后，服务端会把对应知识正文冻结进本次生成（最多 20 条），并参与幂等指纹；不选则仅用品牌画像。"
    >
      <PickList
        {...choice}
        limit={LIMIT}
        options={options.map(({ id, title, category }) => {
          const detail = knowledgeCategoryLabel(category)
          return { id, label: title, detail, searched: [title, detail] }
        })}
        texts={{
          search: '搜索知识标题或分类',
          noMatch: '没有匹配的企业知识',
          pager: '企业知识分页',
          unit: '条知识',
        }}
        renderTools={tools}
      />
    </Card>
  )
}
