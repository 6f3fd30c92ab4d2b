import { useState } from 'react'
import { ConsoleApi } from '../../../api/index.ts'
import {
  buildQueryPlanRequest,
  queryPlanCost,
} from '../../../contracts/monitoring/query-plan-form.ts'
import type { QueryPlanList } from '../../../contracts/monitoring/query-plans.ts'
import { newRequestId } from '../../../domain/request-id.ts'
import { Button } from '../../../ui/controls/Button.tsx'
import { ModalDialog } from '../../../ui/dialogs/ModalDialog.tsx'
import { useAction } from '../../../ui/hooks/use-action.ts'
import type { Resource } from '../../../ui/hooks/use-resource.ts'
import { InlineMessage } from '../../../ui/status/InlineMessage.tsx'
import { Note } from '../../../ui/status/Note.tsx'
import type { useListedCreation } from '../shared/use-listed-creation.ts'
import { useMonitorPrice } from '../shared/use-monitor-price.ts'
import { isComplete, newQueryPlanDraft, type QueryPlanDraft } from './query-plan-draft.ts'
import { QueryPlanFields } from './QueryPlanFields.tsx'

interface CreateQueryPlanDialogProps {
  plans: Resource<QueryPlanList>
  onCreate: ReturnType<typeof useListedCreation>
  onClose: () => void
}

/** In two steps: the plan, then its price. Any change of the plan takes the confirmation back. */
export function CreateQueryPlanDialog({ plans, onCreate, onClose }: CreateQueryPlanDialogProps) {
  const [untouched] = useState(newQueryPlanDraft)
  const [draft, setDraft] = useState(untouched)
  const [confirmedPrice, setConfirmedPrice] = useState<number | null>(null)
  const price = useMonitorPrice()
  const action = useAction([plans])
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
      const request = buildQueryPlanRequest({
        ...draft,
        intervalDays: Number(draft.intervalDays),
        totalRuns: runs,
        expectedUnitCost,
      })
      await onCreate(step, {
        // The first run is proposed anew each time, and is no other plan for that.
        content: {
          ...request,
          firstRunAt: draft.firstRunAt !== untouched.firstRunAt && request.firstRunAt,
        },
        // The browser repeats a request whose connection breaks. That must make no second plan.
        send: () => ConsoleApi.createQueryPlan(request, newRequestId()),
        list: () => ConsoleApi.queryPlans().then((list) => list.plans),
        shown: plans.data?.plans,
        isLike: ({ name }) => name === request.name,
      })
      plans.reload()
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
              <Button
                kind="primary"
                busy={action.busy}
                disabled={action.locked}
                onClick={() => create(confirmedPrice)}
              >
                {action.busy ? '正在创建…' : '确认价格并创建'}
              </Button>
            </div>
          </section>
        )}
      </div>
    </ModalDialog>
  )
}
