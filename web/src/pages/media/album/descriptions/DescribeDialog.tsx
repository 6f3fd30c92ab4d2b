import { CreditPriceNotice } from '../../../../features/prices/CreditPriceNotice.tsx'
import { TOUCHES_NOTHING, useAction } from '../../../../ui/hooks/use-action.ts'
import { Note } from '../../../../ui/status/Note.tsx'
import { WriteDialog } from '../../../../ui/dialogs/WriteDialog.tsx'
import type { SelectionDialogProps } from '../BatchDialog.tsx'

/** Names the price before anything is sent. */
export function DescribeDialog({ album, onDone, onClose }: SelectionDialogProps) {
  const { job, selection: ids } = album
  // What becomes of the request is the job's business.
  const action = useAction(TOUCHES_NOTHING)
  const { unitCost } = job
  const describe = () =>
    action.run('保存失败，请重试', async (step) => {
      await step(() => job.submit(ids))
      onDone()
    })

  return (
    <WriteDialog
      title="处理图片描述"
      closeLabel="关闭相册弹窗"
      action={action}
      submit={{ text: '生成描述', busyText: '处理中...', run: describe }}
      onClose={onClose}
    >
      <p className="soft">{`已选择 ${ids.length} 张图片`}</p>
      <CreditPriceNotice className="cap" />
      <Note>{`每张 ${unitCost} 算力，本次预留 ${ids.length * unitCost} 算力。仅成功保存的描述扣费，未完成部分退回。`}</Note>
      <p className="dense muted">
        图片预览将交由已配置的视觉模型分析，成功后替换已有描述。动图只分析第一帧。
      </p>
    </WriteDialog>
  )
}
