import { useState } from 'react'
import { formatAmount } from '../../../contracts/funds/money.ts'
import { Field, Input } from '../../../ui/controls/Field.tsx'
import { Note } from '../../../ui/status/Note.tsx'
import { AccountDialog, type DialogEnds } from './AccountDialog.tsx'
import { useFundsForm } from './use-funds-form.ts'

interface MediaTransferDialogProps extends DialogEnds {
  subjectLabel: string
  username: string
  balance: number
  /** The operator's own balance, where the amount comes out of it. */
  mine?: number
  note: string
  initialAmount?: number
  onConfirm: (amount: number, requestId: string) => Promise<unknown>
}

export function MediaTransferDialog(props: MediaTransferDialogProps) {
  const { subjectLabel, username, balance, mine, note, initialAmount = 1000 } = props
  const { amount, requestId, change } = useFundsForm({ amount: initialAmount })
  // Kept beside the amount: "0." is nothing yet, but on its way to "0.5".
  const [typed, setTyped] = useState(String(initialAmount))

  return (
    <AccountDialog
      title="媒体余额划拨"
      width={460}
      send={() => props.onConfirm(amount, requestId)}
      failure="媒体余额划拨失败"
      button={{
        label: `确认划拨 ${amount.toFixed(2)}`,
        running: '划拨中...',
        disabled: amount <= 0,
      }}
      onClose={props.onClose}
      onDone={props.onDone}
    >
      <div className="soft num wrap-anywhere">
        <p>
          {subjectLabel}：<b>{username}</b>&nbsp;&nbsp;当前媒体余额：{formatAmount(balance)}
        </p>
        {mine !== undefined && <p>我的媒体余额：{formatAmount(mine)}</p>}
      </div>
      <Field label="划拨金额">
        <Input
          data-autofocus
          type="number"
          min={0.01}
          step={0.01}
          placeholder="输入媒体投放余额"
          value={typed}
          onChange={({ target }) => {
            setTyped(target.value)
            change({ amount: Number(target.value) || 0 })
          }}
        />
      </Field>
      <Note>{note}</Note>
    </AccountDialog>
  )
}
