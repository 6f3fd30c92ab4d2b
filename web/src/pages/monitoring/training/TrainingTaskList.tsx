import { ConsoleApi } from '../../../api/index.ts'
import type { TrainingTask } from '../../../contracts/monitoring/training.ts'
import { Button } from '../../../ui/controls/Button.tsx'
import { useConfirm } from '../../../ui/dialogs/ConfirmDialog.tsx'
import { Chip } from '../../../ui/status/Chip.tsx'
import { ListColumn } from '../shared/ListColumn.tsx'
import type { Training } from './use-training.ts'

interface TrainingTaskListProps {
  training: Training
  onEdit: (task: TrainingTask) => void
}

export function TrainingTaskList({ training, onEdit }: TrainingTaskListProps) {
  const { tasks, records, action } = training
  const { confirm, dialog } = useConfirm()
  const remove = ({ id, title }: TrainingTask) =>
    training.runExclusive('deleteTask', async (step) => {
      const question = { message: `确定删除训练任务「${title}」？`, danger: true }
      if (!(await step(() => confirm(question)))) return undefined
      await step(() => ConsoleApi.deleteMonitorTrainingTask(id))
      records.reload()
      return '训练任务已删除'
    })

  return (
    <ListColumn title={`引导训练任务 (${tasks.length})`}>
      {tasks.length === 0 && (
        <p className="dense muted p-2.5">暂无训练任务，点击右上角「新建引导训练任务」开始配置。</p>
      )}
      {tasks.map((task) => (
        <div key={task.id} className="relative" role="group" aria-label={task.title}>
          <button
            type="button"
            className="vyr-split-item"
            aria-pressed={task === training.task}
            onClick={() => training.selectTask(task.id)}
          >
            {task.title}
            <small>
              品牌：{task.brandName}
              {task.industry && ` · ${task.industry}`}
            </small>
            <Chip className="mt-1.5 justify-self-start">
              {task.mode === 'ai' ? 'AI追问' : '剧本'} · {task.maxTurns}轮
            </Chip>
          </button>
          <fieldset
            className="vyr-row-actions absolute right-1 bottom-1"
            disabled={action.busy || training.isRunning || records.locked}
          >
            <Button small kind="quiet" onClick={() => onEdit(task)}>
              编辑
            </Button>
            <Button small soft kind="danger" onClick={() => remove(task)}>
              删除
            </Button>
          </fieldset>
        </div>
      ))}
      {dialog}
    </ListColumn>
  )
}
