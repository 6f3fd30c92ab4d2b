import { useState } from 'react'
import type { UserRecord } from '../../../contracts/accounts/user-record.ts'
import { formatAmount } from '../../../contracts/funds/money.ts'
import { Field, Input } from '../../../ui/controls/Field.tsx'
import { Note } from '../../../ui/status/Note.tsx'
import type { DialogEnds } from './AccountDialog.tsx'
import { MoneyDialog } from './MoneyDialog.tsx'
import { useMoneyRequest } from './use-money-request.ts'

interface MediaTransferDialogProps extends DialogEnds {
  subjectLabel: string
  account: UserRecord
  /** The operator's own balance, where the amount comes out of it. */
  mine?: number
  note: string
  initialAmount?: number
  onConfirm: (amount: number, requestId: string) => Promise<unknown>
}

export function MediaTransferDialog(props: MediaTransferDialogProps) {
  const { subjectLabel, account, mine, note, initialAmount = 1000, onConfirm, ...ends } = props
  // As typed: "0." is nothing yet, but on its way to "0.5".
  const [typed, setTyped] = useState(String(initialAmount))
  const amount = Number(typed) || 0
  const money = useMoneyRequest(`media ${account.id}`, [amount])
  const balance = formatAmount(account.mediaBalance ?? 0)

  return (
    <MoneyDialog
      title="媒体余额划拨"
      money={money}
      post={(requestId) => onConfirm(amount, requestId)}
      verb="划拨"
      amount={amount.toFixed(2)}
      disabled={amount <= 0}
      balance={`当前媒体余额 ${balance}`}
      failure="媒体余额划拨失败"
      {...ends}
    >
      <div className="soft num wrap-anywhere">
        <p>
          {subjectLabel}：<b>{account.username}</b>&nbsp;&nbsp;当前媒体余额：
          {balance}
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
          onChange={(event) => setTyped(event.target.value)}
        />
      </Field>
      <Note>{note}</Note>
    </MoneyDialog>
  )
}
