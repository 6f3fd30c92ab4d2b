import { useState } from 'react'
import { ConsoleApi } from '../../../api/index.ts'
import { isNetworkFailure } from '../../../api/replies.ts'
import { ApiError } from '../../../api/request.ts'
import {
  buildQueryPlanRequest,
  queryPlanCost,
} from '../../../contracts/monitoring/query-plan-form.ts'
import { Button } from '../../../ui/controls/Button.tsx'
import { ModalDialog } from '../../../ui/dialogs/ModalDialog.tsx'
import { NOT_SAID, useAction } from '../../../ui/hooks/use-action.ts'
import { InlineMessage } from '../../../ui/status/InlineMessage.tsx'
import { Note } from '../../../ui/status/Note.tsx'
import { useMonitorPrice } from '../shared/use-monitor-price.ts'
import { isComplete, newQueryPlanDraft, type QueryPlanDraft } from './query-plan-draft.ts'
import { QueryPlanFields } from './QueryPlanFields.tsx'

/** A gateway has lost the service's answer, whatever that was. */
const GATEWAY_STATUSES = [502, 504]

/** In two steps: the plan, then its price. Any change of the plan takes the confirmation back. */
export function CreateQueryPlanDialog({ onClose }: { onClose: () => void }) {
  const [draft, setDraft] = useState(newQueryPlanDraft)
  const [confirmedPrice, setConfirmedPrice] = useState<number | null>(null)
  const price = useMonitorPrice()
  const action = useAction(NOT_SAID)
  const { unitCost } = price
  const questions = draft.questionIds.length
  const runs = Number(draft.totalRuns)

  const change = (changes: Partial<QueryPlanDraft>) => {
    setDraft({ ...draft, ...changes })
    setConfirmedPrice(null)
  }
  const create = (expectedUnitCost: number) =>
    void action.run('创建计划失败，请重试', async (step) => {
      const current = await step(price.refresh)
      if (current === null) throw new Error('暂未取得最新单价，请稍后重试。')
      if (current !== expectedUnitCost) {
        setConfirmedPrice(null)
        throw new Error('单价已更新，请核对新的预估上限后再次确认。')
      }
      const numbers = {
        intervalDays: Number(draft.intervalDays),
        totalRuns: runs,
        expectedUnitCost,
      }
      await step(() =>
        ConsoleApi.createQueryPlan(buildQueryPlanRequest({ ...draft, ...numbers })).catch(
          warnIfUnanswered,
        ),
      )
      onClose()
    })

  return (
    <ModalDialog
      title="新建查询计划"
      width={640}
      closeLabel="关闭弹窗"
      busy={action.busy}
      onClose={onClose}
    >
      <QueryPlanFields draft={draft} busy={action.busy} onChange={change} />
      <Note>
        {price.loading && '正在读取 monitor 现行单价…'}
        {unitCost !== null &&
          `当前单价 ${unitCost} 算力/题。预估上限 = 问题词数 × 次数 × 单价 = ${questions} × ${runs} × ${unitCost} = ${queryPlanCost(questions, runs, unitCost)} 算力，按成功回传实扣，失败不扣；这不是预付全额。`}
        {!price.loading && unitCost === null && (
          <Button small icon="refresh-cw" onClick={() => void price.refresh()}>
            重新读取单价
          </Button>
        )}
      </Note>
      <div className="vyr-feedback-actions">
        <div className="w-full empty:hidden">
          <InlineMessage {...action.message} />
        </div>
        {confirmedPrice === null ? (
          <>
            <Button disabled={action.busy} onClick={onClose}>
              取消
            </Button>
            <Button
              kind="primary"
              disabled={action.busy || unitCost === null || !isComplete(draft)}
              onClick={() => setConfirmedPrice(unitCost)}
            >
              下一步：确认单价
            </Button>
          </>
        ) : (
          <section
            aria-label="确认计划计费"
            className="grid w-full gap-1 rounded-lg border border-accent-line p-3"
          >
            <h3>确认单价并创建</h3>
            <p className="dense soft">
              {`确认单价 ${confirmedPrice} 算力/题；本计划最多 ${questions * runs} 次成功回传，预估上限 ${queryPlanCost(questions, runs, confirmedPrice)} 算力。单价上涨时计划会暂停，待你确认新价格后继续。`}
            </p>
            <div className="vyr-actions mt-1 justify-end">
              <Button disabled={action.busy} onClick={() => setConfirmedPrice(null)}>
                暂不创建
              </Button>
              <Button kind="primary" busy={action.busy} onClick={() => create(confirmedPrice)}>
                {action.busy ? '正在创建…' : '确认价格并创建'}
              </Button>
            </div>
          </section>
        )}
      </div>
    </ModalDialog>
  )
}

/** A plan has no request id: sent again, it would run and be paid for twice. */
function warnIfUnanswered(cause: unknown): never {
  const isCutOff = cause instanceof ApiError && GATEWAY_STATUSES.includes(cause.status)
  if (!isCutOff && !isNetworkFailure(cause)) throw cause
  throw new Error('未收到创建结果，计划可能已经创建。请先关闭弹窗核对列表，避免重复创建。', {
    cause,
  })
}
