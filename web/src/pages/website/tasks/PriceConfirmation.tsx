import { ConsoleApi } from '../../../api/index.ts'
import {
  readGenerationUnitCost,
  type WebsiteTask,
} from '../../../contracts/website/article-task.ts'
import { Button } from '../../../ui/controls/Button.tsx'
import { useResource } from '../../../ui/hooks/use-resource.ts'

interface PriceConfirmationProps {
  task: WebsiteTask
  disabled: boolean
  onCancel: () => void
  onConfirm: (unitCost: number) => void
}

/** Reads the price anew each time it opens, and hands on exactly the one that it shows. */
export function PriceConfirmation({ task, disabled, onCancel, onConfirm }: PriceConfirmationProps) {
  const price = useResource(
    `task-price ${task.id}`,
    () => ConsoleApi.creditCosts().then(readGenerationUnitCost),
    { failure: '单价读取失败' },
  )
  const unitCost = price.data

  return (
    <section aria-label="确认计划单价" className="vyr-evidence grid w-full gap-2">
      <h3>{task.pricePause ? '确认新价格并恢复' : '确认启用计划'}</h3>
      <p className={price.error ? 'err' : 'soft dense'} role="status">
        {unitCost === undefined
          ? price.error || '正在读取当前单价…'
          : `当前 ${unitCost} 算力/篇，每次最多 ${unitCost * task.articleCount} 算力。恢复后从下一个计划时间执行，不补跑停用期间的次数。以后涨价会再次暂停。`}
      </p>
      <div className="vyr-actions justify-end">
        <Button disabled={disabled} onClick={onCancel}>
          取消
        </Button>
        {price.error && (
          <Button disabled={disabled} onClick={price.reload}>
            重新读取价格
          </Button>
        )}
        <Button
          soft
          kind="primary"
          disabled={disabled || unitCost === undefined}
          onClick={() => unitCost && onConfirm(unitCost)}
        >
          确认价格并启用
        </Button>
      </div>
    </section>
  )
}
