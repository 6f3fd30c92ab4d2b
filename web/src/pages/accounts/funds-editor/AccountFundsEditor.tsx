import { useState } from 'react'
import { ROLE_LABELS } from '../../../contracts/accounts/roles.ts'
import type { UserRecord } from '../../../contracts/accounts/user-record.ts'
import type { FundsAttempt, FundsInput } from '../../../features/funds/funds-attempt.ts'
import { currentOwner } from '../../../session/owner.ts'
import { requestWalletRefresh, type WalletAsset } from '../../../session/wallet-refresh.ts'
import { Button } from '../../../ui/controls/Button.tsx'
import { useAction, type Touched } from '../../../ui/hooks/use-action.ts'
import { useResource } from '../../../ui/hooks/use-resource.ts'
import { Fact, Facts } from '../../../ui/layout/Facts.tsx'
import { InlineMessage } from '../../../ui/status/InlineMessage.tsx'
import { Note } from '../../../ui/status/Note.tsx'
import { Panel } from '../shared/Panel.tsx'
import { useFormValues } from '../shared/use-form-values.ts'
import { loadFundsContext, prepareFundsAttempt, type FundsContext } from './funds-context.ts'
import { amountWithUnit, ASSET_TEXTS, assetOf } from './funds-texts.ts'
import { FundsForm } from './FundsForm.tsx'
import { FundsConfirmation, FundsResult } from './FundsSteps.tsx'
import type { FundsJournal } from './use-funds-journal.ts'

export type FundsTarget = Pick<UserRecord, 'id' | 'username' | 'role'>

interface AccountFundsEditorProps {
  actor: UserRecord
  funds: FundsJournal
  /** The account whose row was pressed. A stored operation has its own. */
  requested?: FundsTarget
  /** Without a target the editor closes. */
  onTargetChange: (target?: FundsTarget) => void
  directory: Touched
}

const BLANK: Required<FundsInput> = { action: 'recharge', amount: '', reason: '', expiryDays: 0 }

/** Form, confirmation and outcome of one movement of money. The journal keeps it from happening twice. */
export function AccountFundsEditor(props: AccountFundsEditorProps) {
  const { actor, funds, requested, onTargetChange, directory } = props
  const { journal } = funds
  const { phase, record, persistenceError } = funds.view
  const target = record ? targetOf(record.attempt) : requested
  const source = useResource(
    `funds of ${target?.id}`,
    (signal) => loadFundsContext(actor, target?.id, signal),
    { enabled: Boolean(journal && target), failure: '余额加载失败，请重试' },
  )
  // Money is never checked against balances that are known to be old.
  const context = source.locked ? undefined : source.data
  const form = useFormValues(BLANK)
  const [prepared, setPrepared] = useState<FundsAttempt>()
  const [collapsed, setCollapsed] = useState(false)
  const action = useAction([source, { reload: directory.reload }])

  const prepare = () =>
    action.run('请检查操作内容', async () =>
      setPrepared(prepareFundsAttempt(actor, context, form.values)),
    )

  const send = (attempt: FundsAttempt) =>
    action.run('资金操作未能发送', async (step) => {
      if (!journal) return
      await step(() => (record ? journal.retry() : journal.start(attempt)))
      // Whatever came of it, the next decision is made on fresh balances.
      source.reload()
      directory.reload()
      if (journal.view().phase !== 'succeeded') return
      requestWalletRefresh(currentOwner(), [attempt.asset])
    })

  /** Forgets a settled operation. One to amend goes back into the form, and will get a new id. */
  const finish = (amended?: FundsAttempt) =>
    action.run('未能完成确认', async () => {
      if (record) journal?.clearCompleted()
      setPrepared(undefined)
      if (amended) form.change({ expiryDays: 0, ...amended })
      onTargetChange(amended && targetOf(amended))
    })

  const isPending = record?.status === 'pending'
  if (collapsed && isPending) {
    return (
      <Note tone="warning">
        有一笔资金操作结果待确认。核对完成后才能发起新操作。
        <button
          type="button"
          className="font-semibold underline"
          onClick={() => setCollapsed(false)}
        >
          继续核对资金操作
        </button>
      </Note>
    )
  }

  const advice = '先核对目标账号、资金来源和金额，再确认执行。'
  const reassurance = phase === 'succeeded' ? '。本次资金操作已成功，刷新失败不会重复执行。' : ''
  return (
    <Panel
      title={`资金操作 · ${target?.username ?? '待确认账号'}`}
      description={target ? `${ROLE_LABELS[target.role]} · ${advice}` : advice}
      closeLabel={isPending ? '收起，稍后核对' : '关闭'}
      locked={phase === 'submitting' || funds.error !== ''}
      onClose={() => (isPending ? setCollapsed(true) : void finish())}
    >
      {funds.error ? (
        <div className="vyr-actions justify-between">
          <InlineMessage text={funds.error} ok={false} />
          <Button onClick={funds.reopen}>重新读取操作记录</Button>
        </div>
      ) : (
        <>
          <Balances
            asset={assetOf(record?.attempt.action ?? form.values.action)}
            context={context}
            loading={!context && !source.error}
            onReload={source.reload}
          />
          <InlineMessage text={source.error && source.error + reassurance} ok={false} />
          <InlineMessage {...action.message} />
          <InlineMessage text={persistenceError} ok={false} />
          {!record && !prepared && (
            <FundsForm
              actor={actor}
              context={context}
              form={form}
              onActionChange={action.dismiss}
              onSubmit={() => void prepare()}
            />
          )}
          {!record && prepared && (
            <FundsConfirmation
              actor={actor}
              attempt={prepared}
              onBack={() => setPrepared(undefined)}
              onConfirm={() => void send(prepared)}
            />
          )}
          {record && (
            <FundsResult
              actor={actor}
              record={record}
              submitting={phase === 'submitting'}
              onRetry={() => void send(record.attempt)}
              onAmend={() => void finish(record.attempt)}
              onFinish={() => void finish()}
            />
          )}
        </>
      )}
    </Panel>
  )
}

function targetOf({ targetId, targetName, targetRole }: FundsAttempt): FundsTarget {
  return { id: targetId, username: targetName, role: targetRole }
}

interface BalancesProps {
  asset: WalletAsset
  context?: FundsContext
  loading: boolean
  onReload: () => void
}

function Balances({ asset, context, loading, onReload }: BalancesProps) {
  const { word } = ASSET_TEXTS[asset]
  const show = (balance?: number) => (
    <b className="num text-base">{loading ? '加载中…' : amountWithUnit(balance, asset)}</b>
  )
  return (
    <div
      role="group"
      aria-label="资金余额"
      className="grid grid-cols-[1fr_auto] items-center rounded-lg bg-inset py-2.5 pr-2 pl-4"
    >
      <Facts across>
        <Fact label={`目标可用${word}`}>{show(context?.ofTarget[asset])}</Fact>
        <Fact label={`本人可用${word}`}>{show(context?.own[asset])}</Fact>
      </Facts>
      <Button kind="quiet" icon="refresh-cw" disabled={loading} onClick={onReload}>
        刷新余额
      </Button>
    </div>
  )
}
