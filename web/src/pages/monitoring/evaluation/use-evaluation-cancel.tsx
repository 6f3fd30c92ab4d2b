import { useState } from 'react'
import { ConsoleApi } from '../../../api/index.ts'
import { ApiError } from '../../../api/request.ts'
import type { BrandEvaluation } from '../../../contracts/monitoring/evaluation.ts'
import { Button } from '../../../ui/controls/Button.tsx'
import { ModalDialog } from '../../../ui/dialogs/ModalDialog.tsx'
import { type Touched, useAction } from '../../../ui/hooks/use-action.ts'
import { InlineMessage } from '../../../ui/status/InlineMessage.tsx'

/** Asks before an evaluation is cancelled, and says so when it was too late. */
export function useEvaluationCancel(evaluations: Touched) {
  const [asked, ask] = useState<BrandEvaluation>()
  const action = useAction([evaluations])
  const close = () => ask(undefined)

  const cancel = ({ id }: BrandEvaluation) =>
    void action.run('取消失败，请重试', async (step) => {
      try {
        await step(() => ConsoleApi.cancelBrandEvaluation(id))
        evaluations.reload()
      } catch (cause) {
        if (!wasClaimed(cause)) throw cause
        evaluations.reload()
        throw new Error('这份诊断刚刚已被桌面端领取开始执行，无法再取消。', { cause })
      } finally {
        close()
      }
    })

  const dialog = asked ? (
    <ModalDialog
      title="取消这份诊断？"
      width={420}
      closeLabel="关闭弹窗"
      busy={action.busy}
      onClose={close}
    >
      <p className="vyr-feedback-message">
        取消后不可恢复，这份诊断将不再执行。
        {asked.isFree
          ? '本次免费名额的预留将随取消释放，之后可再建一份免费诊断。'
          : '这份诊断尚未开始执行、未产生任何扣费，取消不涉及退款。'}
      </p>
      <div className="vyr-feedback-actions">
        <Button data-autofocus disabled={action.busy} onClick={close}>
          暂不取消
        </Button>
        <Button kind="danger" busy={action.busy} onClick={() => cancel(asked)}>
          {action.busy ? '取消中…' : '确认取消'}
        </Button>
      </div>
    </ModalDialog>
  ) : (
    <InlineMessage {...action.message} onDismiss={action.dismiss} />
  )
  return { ask, dialog }
}

function wasClaimed(error: unknown): boolean {
  return (
    error instanceof ApiError &&
    (error.status === 409 || error.details.code === 'EVALUATION_ALREADY_CLAIMED')
  )
}
