import type { RetestBatch } from '../../../../contracts/monitoring/optimization-plans.ts'
import { engineLabel } from '../../../../domain/monitor-engines.ts'
import { Button } from '../../../../ui/controls/Button.tsx'
import { ModalDialog } from '../../../../ui/dialogs/ModalDialog.tsx'
import type { ActionMessage } from '../../../../ui/hooks/use-action.ts'
import { InlineMessage } from '../../../../ui/status/InlineMessage.tsx'
import { Note } from '../../../../ui/status/Note.tsx'

interface RetestConfirmDialogProps {
  batch: RetestBatch
  unitCost: number
  busy: boolean
  message: ActionMessage
  onSubmit: () => void
  onClose: () => void
}

export function RetestConfirmDialog(props: RetestConfirmDialogProps) {
  const { batch, unitCost, busy, message, onSubmit, onClose } = props
  const count = batch.questions.length
  return (
    <ModalDialog title="确认复测与费用" busy={busy} onClose={onClose}>
      <p className="wrap-anywhere">
        {batch.name}：固定 {count} 个问题，{batch.engines.map(engineLabel).join('、')}。
      </p>
      <Note>
        当前每个问题成功回传 {unitCost} 算力，<b>本轮按当前单价预计 {count * unitCost} 算力</b>
        。没有有效回答不扣费，按既有监控规则结算；实际单价在客户端领取时确定。重复执行已成功的问题会产生新的监控费用。
      </Note>
      <p className="dense soft">提交后进入原监控队列，由已登录的客户端执行。提交本身不扣费。</p>
      <InlineMessage {...message} />
      <div className="vyr-feedback-actions">
        <Button disabled={busy} onClick={onClose}>
          取消
        </Button>
        <Button kind="primary" busy={busy} onClick={onSubmit}>
          {busy ? '正在提交…' : '确认提交复测'}
        </Button>
      </div>
    </ModalDialog>
  )
}
