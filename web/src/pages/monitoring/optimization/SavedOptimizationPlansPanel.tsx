import { useState } from 'react'
import type { SavedPlan } from '../../../contracts/monitoring/optimization-plans.ts'
import { Button } from '../../../ui/controls/Button.tsx'
import { SearchBox } from '../../../ui/controls/SearchBox.tsx'
import type { Resource } from '../../../ui/hooks/use-resource.ts'
import { Card } from '../../../ui/layout/Card.tsx'
import { PagerBar } from '../../../ui/lists/ListPagination.tsx'
import { ListSkeleton } from '../../../ui/lists/ListSkeleton.tsx'
import { useFilteredPaging } from '../../../ui/lists/use-filtered-paging.ts'
import { LoadFailure } from '../../../ui/status/LoadFailure.tsx'
import { StatusSelect } from '../shared/StatusSelect.tsx'
import { SavedPlanRow } from './SavedPlanRow.tsx'

const DECISION_LABELS = { accepted: '已采纳', ignored: '暂不处理' }

interface SavedPlansProps {
  plans: Resource<SavedPlan[]>
  busy: boolean
  onToggle: (plan: SavedPlan) => void
}

export function SavedOptimizationPlansPanel({ plans, busy, onToggle }: SavedPlansProps) {
  const [decision, setDecision] = useState('')
  const all = plans.data ?? []
  const list = useFilteredPaging(
    all.filter((plan) => decision === '' || plan.decision === decision),
    ({ question, brandName, template }) => [question, brandName, template?.name],
    decision,
  )
  return (
    <Card
      title="优化计划"
      actions={
        <>
          {all.length > 0 && (
            <>
              <SearchBox {...list.search} placeholder="搜索计划提问词、品牌或指令" />
              <StatusSelect
                label="计划状态"
                labels={DECISION_LABELS}
                value={decision}
                onChange={setDecision}
              />
            </>
          )}
          <Button
            kind="quiet"
            icon="refresh-cw"
            disabled={busy || plans.loading}
            onClick={plans.reload}
          >
            刷新计划进度
          </Button>
        </>
      }
    >
      {plans.loading && <ListSkeleton count={2} label="正在读取优化计划…" />}
      {plans.error && (
        <LoadFailure text={plans.error} retryLabel="重读计划" onRetry={plans.reload} />
      )}
      {plans.data && !plans.error && (
        <>
          {list.items.length === 0 && (
            <p className="muted px-5 py-6 text-center">
              {all.length > 0
                ? '没有匹配的优化计划。'
                : '采纳或暂不处理后，记录会保留在这里。保存计划不扣费。'}
            </p>
          )}
          <ul>
            {list.items.map((plan) => (
              <SavedPlanRow
                key={plan.id}
                plan={plan}
                locked={busy || plans.locked}
                onToggle={() => onToggle(plan)}
              />
            ))}
          </ul>
          <PagerBar {...list.pager} label="优化计划分页" unit="条计划" />
        </>
      )}
    </Card>
  )
}
