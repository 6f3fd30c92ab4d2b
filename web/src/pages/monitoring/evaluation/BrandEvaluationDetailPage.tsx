import { useState } from 'react'
import { Link, useParams } from 'react-router'
import { ConsoleApi } from '../../../api/index.ts'
import type { BrandEvaluation } from '../../../contracts/monitoring/evaluation.ts'
import { readMonitorRow } from '../../../contracts/monitoring/monitor-records.ts'
import { dotted } from '../../../domain/text/phrases.ts'
import { localTime } from '../../../domain/time/local-time.ts'
import { evaluationShareUrl } from '../../../session/share-links.ts'
import { Button } from '../../../ui/controls/Button.tsx'
import { useSessionIdentity } from '../../../ui/hooks/session-identity.ts'
import { useResource } from '../../../ui/hooks/use-resource.ts'
import { BackLink } from '../../../ui/layout/BackLink.tsx'
import { Card } from '../../../ui/layout/Card.tsx'
import { PageHeader } from '../../../ui/layout/PageHeader.tsx'
import { InlineMessage } from '../../../ui/status/InlineMessage.tsx'
import { MissingReport } from '../shared/report/report-page.tsx'
import { ShareLinkDialog } from '../shared/report/ShareLinkDialog.tsx'
import { evaluationStatusLabel } from './evaluation-texts.ts'
import { EVALUATION_RHYTHM, EvaluationProgress } from './EvaluationProgress.tsx'
import { EvaluationResultGroups } from './EvaluationResultGroups.tsx'
import { EvaluationScoreCard } from './EvaluationScoreCard.tsx'
import { FactCheckSummary } from './fact-check-views.tsx'
import { useEvaluationCancel } from './use-evaluation-cancel.tsx'

/** Follows one evaluation until it ends, and is its report from then on. */
export function BrandEvaluationDetailPage() {
  const { id = '' } = useParams()
  return <EvaluationDetail key={useSessionIdentity()} id={id} />
}

function EvaluationDetail({ id }: { id: string }) {
  const detail = useResource(`brand evaluation ${id}`, () => ConsoleApi.brandEvaluation(id), {
    failure: '评估不存在或加载失败',
    poll: { ...EVALUATION_RHYTHM, while: ({ evaluation }) => isActive(evaluation) },
  })
  const cancel = useEvaluationCancel(detail)
  const [sharing, setSharing] = useState(false)

  if (!detail.data) {
    return (
      <MissingReport
        reading={detail}
        loadingText="加载评估详情…"
        listPath="/monitor/evaluation"
        backText="返回评估列表"
      />
    )
  }

  const { evaluation, report, factCheck } = detail.data
  const active = isActive(evaluation)
  const rows = report?.results.map(readMonitorRow) ?? []
  return (
    <>
      <EvaluationHeader evaluation={evaluation} onShare={() => setSharing(true)} />
      <InlineMessage ok={false} text={detail.error} />
      {active ? (
        <EvaluationProgress
          evaluation={evaluation}
          locked={detail.locked}
          onCancel={() => cancel.ask(evaluation)}
        />
      ) : (
        <>
          <EvaluationScoreCard diagnosis={evaluation.diagnosis} brandName={evaluation.brandName} />
          {factCheck && <FactCheckSummary summary={factCheck.summary} />}
        </>
      )}
      {(!active || rows.length > 0) && (
        <Card title={active ? '已回传的逐题结果' : '逐题结果'}>
          <EvaluationResultGroups rows={rows} factCheck={active ? null : factCheck} />
        </Card>
      )}
      {cancel.dialog}
      {sharing && (
        <ShareLinkDialog
          title="分享评估报告"
          explanation="凭链接即可只读打开这份评估报告（含评分与结论），无需登录；对方看不到任何账号信息与操作入口。撤销后旧链接立即失效。"
          read={() => ConsoleApi.evaluationShare(id)}
          create={() => ConsoleApi.createEvaluationShare(id)}
          revoke={() => ConsoleApi.revokeEvaluationShare(id)}
          urlOf={evaluationShareUrl}
          onClose={() => setSharing(false)}
        />
      )}
    </>
  )
}

function EvaluationHeader({
  evaluation,
  onShare,
}: {
  evaluation: BrandEvaluation
  onShare: () => void
}) {
  const { brandName, companyName, product, createdAt, isFree, taskId, status } = evaluation
  return (
    <PageHeader
      topic={<BackLink to="/monitor/evaluation">返回</BackLink>}
      title={brandName}
      description={dotted(
        companyName,
        product,
        createdAt && `提交于 ${localTime(createdAt)}`,
        evaluationStatusLabel(evaluation),
        isFree && '免费诊断',
      )}
      actions={
        <>
          <Link className="vyr-btn-quiet" to="/guide#checklist">
            上手清单
          </Link>
          {taskId && (
            <Link className="vyr-btn-secondary" to={`/monitor/${encodeURIComponent(taskId)}`}>
              底层监控任务
            </Link>
          )}
          {status === 'done' && (
            <Button kind="primary" icon="link-2" onClick={onShare}>
              分享报告
            </Button>
          )}
        </>
      }
    />
  )
}

function isActive({ status }: BrandEvaluation): boolean {
  return status === 'queued' || status === 'running'
}
