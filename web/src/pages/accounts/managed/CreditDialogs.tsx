import { useState } from 'react'
import { ConsoleApi } from '../../../api/index.ts'
import type { UserRecord } from '../../../contracts/accounts/user-record.ts'
import { Field, Input, Select } from '../../../ui/controls/Field.tsx'
import { Note } from '../../../ui/status/Note.tsx'
import type { DialogEnds } from '../dialogs/AccountDialog.tsx'
import { MoneyDialog } from '../dialogs/MoneyDialog.tsx'
import { useMoneyRequest } from '../dialogs/use-money-request.ts'

export interface ExpiryChoice {
  label: string
  days: number
}

const RECHARGE_EXPIRY_FALLBACK: readonly ExpiryChoice[] = [
  { label: '30天', days: 30 },
  { label: '90天', days: 90 },
  { label: '一年', days: 365 },
]

interface CreditDialogProps extends DialogEnds {
  account: UserRecord
}

export function RechargeDialog(
  props: CreditDialogProps & { expiryChoices: readonly ExpiryChoice[] },
) {
  const { account, expiryChoices, ...ends } = props
  const [amount, setAmount] = useState(10)
  const [days, setDays] = useState(0)
  const money = useMoneyRequest(`recharge ${account.id}`, [amount, days])
  const choices = expiryChoices.length > 0 ? expiryChoices : RECHARGE_EXPIRY_FALLBACK

  return (
    <MoneyDialog
      title="算力充值"
      money={money}
      post={(id) => ConsoleApi.recharge(account.id, amount, id, days || undefined)}
      verb="充值"
      amount={`${amount} 算力`}
      disabled={amount <= 0}
      balance={`当前余额 ${account.creditBalance ?? 0}`}
      failure="充值失败"
      {...ends}
    >
      <AccountBalance subject="用户" account={account} />
      <Field label="充值数量">
        <CreditInput placeholder="输入充值数量" amount={amount} onChange={setAmount} />
      </Field>
      <Field
        label="账号有效期"
        hint="本系统算力不设批次有效期；如需同时调整账号有效期，请在上方选择。"
      >
        <Select value={days} onChange={(event) => setDays(Number(event.target.value))}>
          <option value={0}>保持不变</option>
          {choices.map((choice) => (
            <option key={choice.days} value={choice.days}>
              {choice.label}
            </option>
          ))}
        </Select>
      </Field>
      {days > 0 && (
        <Note tone="danger">
          {`账号有效期将覆盖为 ${localDayIn(days)}（提交时起 ${days} 天，可能缩短原期限），对方需重新登录。`}
        </Note>
      )}
    </MoneyDialog>
  )
}

export function DeductCreditDialog({ account, ...ends }: CreditDialogProps) {
  const balance = account.creditBalance ?? 0
  const [amount, setAmount] = useState(Math.min(10, Math.floor(balance)))
  const [typedReason, setReason] = useState('')
  const reason = typedReason.trim()
  const money = useMoneyRequest(`deduct ${account.id}`, [amount, reason])
  const isTooMuch = amount > balance && !money.isRepetition

  return (
    <MoneyDialog
      title="扣除算力"
      money={money}
      post={(id) => ConsoleApi.deduct(account.id, amount, id, reason || undefined)}
      verb="扣除"
      amount={`${amount} 算力`}
      disabled={amount <= 0 || isTooMuch}
      danger
      balance={`当前余额 ${balance}`}
      failure="扣除算力失败"
      {...ends}
    >
      <AccountBalance subject="账号" account={account} />
      <Field label="扣除数量" error={isTooMuch ? '扣除数量不能超过当前余额' : ''}>
        <CreditInput
          placeholder="输入扣除数量"
          max={balance}
          amount={amount}
          onChange={setAmount}
        />
      </Field>
      <Field label="扣除备注（选填）">
        <Input
          maxLength={200}
          placeholder="填写本次扣除原因"
          value={typedReason}
          onChange={(event) => setReason(event.target.value)}
        />
      </Field>
      <Note tone="danger">
        将优先扣除最早到期的算力，并记录到账号算力明细；扣除的算力不会返还到上级账号余额。
      </Note>
    </MoneyDialog>
  )
}

function AccountBalance({ subject, account }: { subject: string; account: UserRecord }) {
  return (
    <div className="soft num flex flex-wrap gap-x-4 wrap-anywhere">
      <p>
        {subject}：<b>{account.username}</b>
      </p>
      <p>当前余额：{account.creditBalance ?? 0}</p>
    </div>
  )
}

interface CreditInputProps {
  placeholder: string
  max?: number
  amount: number
  onChange: (amount: number) => void
}

/** Credit is handed out in whole units. */
function CreditInput({ amount, onChange, ...props }: CreditInputProps) {
  // Kept beside the amount: cut back to "25" while it is typed, "25.50" would end as 250.
  const [typed, setTyped] = useState(String(amount || ''))
  return (
    <Input
      data-autofocus
      type="number"
      min={1}
      step={1}
      value={typed}
      onChange={({ target }) => {
        setTyped(target.value)
        onChange(Number.parseInt(target.value, 10) || 0)
      }}
      {...props}
    />
  )
}

function localDayIn(days: number): string {
  const day = new Date()
  day.setDate(day.getDate() + days)
  return day.toLocaleDateString('zh-CN')
}
