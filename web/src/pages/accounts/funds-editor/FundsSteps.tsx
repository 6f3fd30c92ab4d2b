import { useState } from 'react'
import { ROLE_LABELS } from '../../../contracts/accounts/roles.ts'
import type { UserRecord } from '../../../contracts/accounts/user-record.ts'
import {
  fundsActionLabel,
  type FundsAttempt,
  type FundsReceipt,
} from '../../../features/funds/funds-attempt.ts'
import { Button } from '../../../ui/controls/Button.tsx'
import { CheckBox } from '../../../ui/controls/CheckBox.tsx'
import { Fact, Facts } from '../../../ui/layout/Facts.tsx'
import { Note } from '../../../ui/status/Note.tsx'
import { amountWithUnit, describeSource, fundsConfirmLabel } from './funds-texts.ts'
import type { FundsView } from './use-funds-journal.ts'

interface SummaryProps {
  actor: UserRecord
  attempt: FundsAttempt
}

export function FundsConfirmation(
  props: SummaryProps & { onBack: () => void; onConfirm: () => void },
) {
  const { actor, attempt, onBack, onConfirm } = props
  const [ticked, setTicked] = useState(false)
  return (
    <>
      <h3>确认本次资金操作</h3>
      <FundsSummary actor={actor} attempt={attempt} />
      <div className="vyr-actions">
        <CheckBox
          className="mr-auto"
          checked={ticked}
          onChange={(event) => setTicked(event.target.checked)}
        >
          我已核对目标账号、操作和金额{attempt.expiryDays && '，并同意覆盖原有效期'}
        </CheckBox>
        <Button onClick={onBack}>返回修改</Button>
        <Button kind="primary" disabled={!ticked} onClick={onConfirm}>
          {fundsConfirmLabel(attempt)}
        </Button>
      </div>
    </>
  )
}

const OUTCOMES = {
  submitting: { tone: 'neutral', role: 'status', text: '正在确认资金操作，请稍候…' },
  succeeded: { tone: 'success', role: 'status', text: '资金操作已成功。' },
  rejected: { tone: 'danger', role: 'alert', text: '本次操作未执行。' },
  pending: {
    tone: 'warning',
    role: 'alert',
    text: '资金操作结果待确认。请核对并重试原操作，不要重新填写同一笔金额。',
  },
} as const

const HINTS = {
  pending: '已保留本次确认内容；刷新页面后也可以继续核对。',
  succeeded: '操作已完成，可刷新余额查看最新结果。',
  rejected: '请核对操作内容，修改后再试。',
}

interface FundsResultProps {
  actor: UserRecord
  record: NonNullable<FundsView['record']>
  submitting: boolean
  onRetry: () => void
  onAmend: () => void
  onFinish: () => void
}

export function FundsResult({
  actor,
  record,
  submitting,
  onRetry,
  onAmend,
  onFinish,
}: FundsResultProps) {
  const { text, ...look } = OUTCOMES[submitting ? 'submitting' : record.status]
  return (
    <>
      <Note {...look}>
        {text} {'error' in record && record.error}
      </Note>
      <FundsSummary actor={actor} attempt={record.attempt} />
      {record.status === 'succeeded' && <Receipt {...record} />}
      <div className="vyr-actions">
        <p className="muted dense mr-auto">{HINTS[record.status]}</p>
        {record.status === 'pending' && (
          <Button kind="primary" busy={submitting} onClick={onRetry}>
            {submitting ? '正在确认…' : '核对并重试原操作'}
          </Button>
        )}
        {record.status === 'rejected' && <Button onClick={onAmend}>修改后再试</Button>}
        {record.status !== 'pending' && (
          <Button kind="primary" onClick={onFinish}>
            完成
          </Button>
        )}
      </div>
    </>
  )
}

function FundsSummary({ actor, attempt }: SummaryProps) {
  const { targetName, targetRole, action, kind, asset, amount, reason, expiryDays } = attempt
  return (
    <Facts>
      <Fact label="目标账号">
        {targetName} · {ROLE_LABELS[targetRole]}
      </Fact>
      <Fact label="本次操作">{fundsActionLabel(action, actor.role)}</Fact>
      <Fact label="操作金额">
        <b className={kind === 'deduct' ? 'num text-danger' : 'num'}>
          {amountWithUnit(amount, asset)}
        </b>
      </Fact>
      <Fact label="资金来源">{describeSource(attempt, actor.username)}</Fact>
      <Fact label="操作原因">{reason}</Fact>
      {action === 'recharge' && (
        <Fact label="账号有效期">
          {expiryDays ? `设为本次提交时间的 ${expiryDays} 天后，覆盖原有效期` : '保持不变'}
        </Fact>
      )}
    </Facts>
  )
}

function Receipt({ attempt, receipt }: { attempt: FundsAttempt; receipt: FundsReceipt }) {
  return (
    <details className="dense soft wrap-anywhere">
      <summary>查看操作收据</summary>
      <p>收据编号：{receipt.operationId}</p>
      {receipt.wallets.map(({ userId, balance }) => (
        <p key={userId}>
          {userId === attempt.targetId ? '目标账号' : '本人账号'}本次操作后可用余额：
          {amountWithUnit(balance, attempt.asset)}
        </p>
      ))}
      <p className="muted">收据保留本次完成时的余额，当前余额以上方刷新结果为准。</p>
    </details>
  )
}
