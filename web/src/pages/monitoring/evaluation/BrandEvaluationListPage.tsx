import { useState } from 'react'
import { Link, useSearchParams } from 'react-router'
import { ConsoleApi } from '../../../api/index.ts'
import type { BrandEvaluation } from '../../../contracts/monitoring/evaluation.ts'
import { BRAND_EVALUATION_STATUS_LABELS } from '../../../domain/monitoring.ts'
import { Button } from '../../../ui/controls/Button.tsx'
import { SearchBox } from '../../../ui/controls/SearchBox.tsx'
import { useSessionIdentity } from '../../../ui/hooks/session-identity.ts'
import { useResource } from '../../../ui/hooks/use-resource.ts'
import { Card } from '../../../ui/layout/Card.tsx'
import { PageHeader } from '../../../ui/layout/PageHeader.tsx'
import { PagerBar } from '../../../ui/lists/ListPagination.tsx'
import { ListSkeleton } from '../../../ui/lists/ListSkeleton.tsx'
import { useFilteredPaging } from '../../../ui/lists/use-filtered-paging.ts'
import { Chip } from '../../../ui/status/Chip.tsx'
import { EmptyState } from '../../../ui/status/EmptyState.tsx'
import { LoadFailure } from '../../../ui/status/LoadFailure.tsx'
import { Note } from '../../../ui/status/Note.tsx'
import { StatusSelect } from '../shared/StatusSelect.tsx'
import { CreateEvaluationDialog } from './CreateEvaluationDialog.tsx'
import { EvaluationRow } from './EvaluationRow.tsx'
import { useEvaluationCancel } from './use-evaluation-cancel.tsx'

export function BrandEvaluationListPage() {
  return <Evaluations key={useSessionIdentity()} />
}

function Evaluations() {
  const [query] = useSearchParams()
  const [creating, setCreating] = useState(query.get('new') === '1')
  const list = useResource('brand evaluations', ConsoleApi.brandEvaluations, {
    failure: '评估列表加载失败',
  })
  const cancel = useEvaluationCancel(list)
  const { evaluations = [], freeRemaining = null } = list.data ?? {}
  const stalledCount = evaluations.filter(({ stalled }) => stalled).length

  return (
    <>
      <PageHeader
        title="品牌评估"
        description="一键诊断 AI 如何评价你的品牌：固定问题包跨引擎提问，按提及、排名、竞品声量、情感与引用给出诊断分。"
        actions={
          <>
            {freeRemaining !== null && (
              <Chip tone={freeRemaining > 0 ? 'success' : undefined}>
                免费剩余 {freeRemaining} 次
              </Chip>
            )}
            <Link className="vyr-btn-quiet" to="/guide#checklist">
              上手清单
            </Link>
            <Button
              kind="primary"
              icon="plus"
              disabled={list.locked}
              onClick={() => setCreating(true)}
            >
              新建诊断
            </Button>
          </>
        }
      />
      {stalledCount > 0 && (
        <Note tone="warning" role="alert">
          {`有 ${stalledCount} 份诊断已排队超过 24 小时、至今未被领取。打开 VYR 桌面端并登录本次诊断要用的 AI 引擎即可开始执行，无需重新建单。`}
        </Note>
      )}
      <Card>
        {list.loading && <ListSkeleton label="加载评估列表…" />}
        {list.error && <LoadFailure text={list.error} retryLabel="重试" onRetry={list.reload} />}
        {list.data && !list.error && evaluations.length === 0 && (
          <EmptyState icon="sparkles" text="输入品牌名，一键看 AI 怎么评价你的品牌">
            <p className="dense max-w-140">
              {
                '无需先建监控任务：填写品牌名即可发起一次诊断；建单后，已登录的桌面端在空闲且至少一个所需引擎可用时会自动领取执行（若有到期定时监控会先做监控）；也可在监控页手动领取。在所选引擎逐题提问并回传，完成后生成综合诊断分与逐题结论。新账号有 1 次免费诊断。'
              }
            </p>
            <Button onClick={() => setCreating(true)}>开始第一次诊断</Button>
          </EmptyState>
        )}
        {!list.error && evaluations.length > 0 && (
          <EvaluationList evaluations={evaluations} locked={list.locked} onCancel={cancel.ask} />
        )}
      </Card>
      {cancel.dialog}
      {creating && (
        <CreateEvaluationDialog
          evaluations={list}
          // A count that may be out of date must not offer as free what will be charged.
          freeRemaining={list.locked ? 0 : (freeRemaining ?? 0)}
          onClose={() => setCreating(false)}
        />
      )}
    </>
  )
}

interface EvaluationListProps {
  evaluations: readonly BrandEvaluation[]
  locked: boolean
  onCancel: (evaluation: BrandEvaluation) => void
}

function EvaluationList({ evaluations, locked, onCancel }: EvaluationListProps) {
  const [status, setStatus] = useState('')
  const list = useFilteredPaging(
    evaluations.filter((evaluation) => status === '' || evaluation.status === status),
    ({ brandName, companyName, product }) => [brandName, companyName, product],
    status,
  )
  return (
    <>
      <div className="vyr-card-head">
        <SearchBox {...list.search} placeholder="搜索品牌名、公司名或主营产品" />
        <StatusSelect
          label="评估状态"
          labels={BRAND_EVALUATION_STATUS_LABELS}
          value={status}
          onChange={setStatus}
        />
      </div>
      {list.items.length === 0 && <EmptyState icon="search" text="没有匹配的品牌诊断记录" />}
      <ul className="vyr-rows">
        {list.items.map((evaluation) => (
          <EvaluationRow
            key={evaluation.id}
            evaluation={evaluation}
            locked={locked}
            onCancel={() => onCancel(evaluation)}
          />
        ))}
      </ul>
      <PagerBar {...list.pager} label="品牌评估分页" unit="条诊断" />
    </>
  )
}
