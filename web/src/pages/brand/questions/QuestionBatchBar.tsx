import { Button } from '../../../ui/controls/Button.tsx'
import { SelectionBar } from '../../../ui/lists/SelectionBar.tsx'

interface QuestionBatchBarProps {
  /** How many questions are selected. */
  picked: number
  /** How many the page lists. */
  total?: number
  busy: boolean
  scope?: 'questions' | 'keyword-detail'
  onSelectVisible?: () => void
  selectVisibleLabel?: string
  onMarkAchieved: () => void
  onClearAchieved: () => void
  onBatchDelete: () => void
  onClear: () => void
}

/** What can be done with the selected questions of a list. */
export function QuestionBatchBar({
  picked,
  total,
  busy,
  scope = 'questions',
  onSelectVisible,
  selectVisibleLabel = '全选当前页',
  onMarkAchieved,
  onClearAchieved,
  onBatchDelete,
  onClear,
}: QuestionBatchBarProps) {
  if (picked <= 0) return null
  const marker = scope === 'questions' ? 'data-question-batch' : 'data-keyword-detail-batch'
  const listed = total === undefined ? '' : ` · 当前列表 ${total} 条`
  return (
    <SelectionBar
      {...{ [marker]: true }}
      className="right-5 left-[calc(var(--vyr-sidebar-width,240px)+20px)] w-auto max-w-none transform-none"
      aria-label="提问词批量操作"
      summary={
        <>
          <b>提问词批量操作</b>
          <span className="soft dense num block">
            已选 {picked} 条{listed}（手动目标达成 ≠ 可信收录回执）
          </span>
        </>
      }
    >
      {onSelectVisible && (
        <Button disabled={busy} onClick={onSelectVisible}>
          {selectVisibleLabel}
        </Button>
      )}
      <Button disabled={busy} onClick={onMarkAchieved}>
        标记目标达成
      </Button>
      <Button disabled={busy} onClick={onClearAchieved}>
        取消目标达成
      </Button>
      <Button kind="danger" disabled={busy} onClick={onBatchDelete}>
        批量删除
      </Button>
      <Button kind="quiet" disabled={busy} onClick={onClear}>
        清空选择
      </Button>
    </SelectionBar>
  )
}
