import { useState } from 'react'
import { ConsoleApi } from '../../../api/index.ts'
import type { QueryPlan, QueryPlanAggregate } from '../../../contracts/monitoring/query-plans.ts'
import { QUERY_PLAN_STATUS_LABELS } from '../../../domain/monitoring.ts'
import { Button } from '../../../ui/controls/Button.tsx'
import { SearchBox } from '../../../ui/controls/SearchBox.tsx'
import { useSessionIdentity } from '../../../ui/hooks/session-identity.ts'
import { useAction } from '../../../ui/hooks/use-action.ts'
import { useResource } from '../../../ui/hooks/use-resource.ts'
import { Card } from '../../../ui/layout/Card.tsx'
import { PageHeader } from '../../../ui/layout/PageHeader.tsx'
import { PagerBar } from '../../../ui/lists/ListPagination.tsx'
import { ListSkeleton } from '../../../ui/lists/ListSkeleton.tsx'
import { useFilteredPaging } from '../../../ui/lists/use-filtered-paging.ts'
import { EmptyState } from '../../../ui/status/EmptyState.tsx'
import { InlineMessage } from '../../../ui/status/InlineMessage.tsx'
import { LoadFailure } from '../../../ui/status/LoadFailure.tsx'
import { Stat } from '../../../ui/status/Stat.tsx'
import { StatusSelect } from '../shared/StatusSelect.tsx'
import { useListedCreation } from '../shared/use-listed-creation.ts'
import { useMonitorPrice } from '../shared/use-monitor-price.ts'
import { CreateQueryPlanDialog } from './CreateQueryPlanDialog.tsx'
import { QueryPlanRow, type QueryPlanAction } from './QueryPlanRow.tsx'

export function MonitorPlansPage() {
  return <QueryPlans key={useSessionIdentity()} />
}

function QueryPlans() {
  const [creating, setCreating] = useState(false)
  const [status, setStatus] = useState('')
  const reading = useResource('query plans', ConsoleApi.queryPlans)
  const create = useListedCreation(reading.reload)
  const price = useMonitorPrice()
  const action = useAction([reading])
  const plans = reading.data?.plans ?? []
  const list = useFilteredPaging(
    plans.filter((plan) => status === '' || plan.status === status),
    ({ name }) => [name],
    status,
  )

  const change = ({ id, version, pricePaused }: QueryPlan, wish: QueryPlanAction) =>
    void action.run('计划操作失败，请刷新后重试', async (step) => {
      const expectedUnitCost =
        wish === 'resume' && pricePaused ? await step(price.refresh) : undefined
      if (expectedUnitCost === null) throw new Error('暂未取得当前单价，无法确认恢复，请稍后重试。')
      // The click agrees to the price that stood beside the button, and to no higher one.
      if (expectedUnitCost !== undefined && expectedUnitCost > (price.unitCost ?? 0)) {
        throw new Error(`当前单价为 ${expectedUnitCost} 算力/题，请核对后再次点「恢复」。`)
      }
      await step(() => ConsoleApi.changeQueryPlan(id, { action: wish, version, expectedUnitCost }))
      reading.reload()
    })

  return (
    <>
      <PageHeader
        title="查询计划"
        description="按间隔与次数周期查询问题词：费用先给预估上限，实际按成功回传逐笔实扣。"
        actions={
          <Button
            kind="primary"
            icon="plus"
            disabled={reading.locked}
            onClick={() => setCreating(true)}
          >
            新建计划
          </Button>
        }
      />
      <InlineMessage {...action.message} onDismiss={action.dismiss} />
      {reading.data && <Totals aggregate={reading.data.aggregate} />}
      <Card>
        {reading.loading && <ListSkeleton label="加载查询计划…" />}
        {reading.error && (
          <LoadFailure text={reading.error} retryLabel="重试" onRetry={reading.reload} />
        )}
        {reading.data && !reading.error && plans.length === 0 && (
          <div data-query-plan-empty>
            <EmptyState icon="calendar-clock" text="还没有查询计划">
              从问题库勾选问题词，设定间隔与次数，桌面端会按计划周期自动查询；总费用开工前先算清上限。
              <Button onClick={() => setCreating(true)}>创建第一个计划</Button>
            </EmptyState>
          </div>
        )}
        {!reading.error && plans.length > 0 && (
          <>
            <div className="vyr-card-head">
              <SearchBox {...list.search} placeholder="搜索查询计划名称" />
              <StatusSelect
                label="计划状态"
                labels={QUERY_PLAN_STATUS_LABELS}
                value={status}
                onChange={setStatus}
              />
            </div>
            {list.items.length === 0 && <EmptyState icon="search" text="没有匹配的查询计划" />}
            <ul className="vyr-rows is-tall">
              {list.items.map((plan) => (
                <QueryPlanRow
                  key={plan.id}
                  plan={plan}
                  currentPrice={price.unitCost}
                  locked={action.busy || reading.locked}
                  onChange={(wish) => change(plan, wish)}
                />
              ))}
            </ul>
            <PagerBar {...list.pager} label="查询计划分页" unit="个计划" />
          </>
        )}
      </Card>
      {creating && (
        <CreateQueryPlanDialog
          plans={reading}
          onCreate={create}
          onClose={() => setCreating(false)}
        />
      )}
    </>
  )
}

function Totals({ aggregate }: { aggregate: QueryPlanAggregate }) {
  return (
    <Card className="vyr-figures" data-query-plan-aggregate>
      <Stat label="计划总数" value={aggregate.planCount} />
      <Stat label="问题词总数（去重）" value={aggregate.uniqueQuestionCount} />
      <Stat label="总执行次数" value={aggregate.totalRuns} />
      <Stat label="总费用（实扣）" value={aggregate.totalCharged} unit="算力" />
    </Card>
  )
}
