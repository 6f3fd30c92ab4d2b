import { Link } from 'react-router'
import { isPlatformKey } from '#bridge/platforms.ts'
import type { Publication, SavedPlan } from '../../../contracts/monitoring/optimization-plans.ts'
import { localTime } from '../../../domain/time/local-time.ts'
import { platformDisplayName } from '../../../domain/platform-catalogue.ts'
import { safeHref } from '../../../domain/web-address.ts'
import { Button } from '../../../ui/controls/Button.tsx'
import { Chip } from '../../../ui/status/Chip.tsx'
import { EngineMark, OutsideLink } from '../shared/evidence/marks.tsx'
import { Fold } from '../shared/Fold.tsx'
import {
  PLAN_ACTIVITY_STATUS_LABELS,
  publicationStatusLabel,
  VERIFICATION_LABELS,
} from './activity-labels.ts'
import { KeptAnswerView } from './KeptAnswerView.tsx'

interface SavedPlanRowProps {
  plan: SavedPlan
  locked: boolean
  onToggle: () => void
}

export function SavedPlanRow({ plan, locked, onToggle }: SavedPlanRowProps) {
  const { template } = plan
  const isAdopted = plan.decision === 'accepted'
  const hasCommand = plan.templateId !== ''
  const isExpired = !plan.sourceCurrent && !hasCommand
  return (
    <li className="grid grid-cols-1 gap-2 border-b border-line px-5 py-4 wrap-anywhere">
      <div className="flex flex-wrap items-start gap-x-4 gap-y-2">
        <div className="min-w-0 flex-1 basis-80">
          <div className="vyr-actions">
            <h3>{plan.question}</h3>
            {!isAdopted && <Chip tone="neutral">暂不处理</Chip>}
            {isAdopted && hasCommand && <Chip tone="success">已关联指令</Chip>}
            {isAdopted && !hasCommand && <Chip tone="warning">待准备指令</Chip>}
          </div>
          <p className="cap muted num">
            记录时间：{localTime(plan.createdAt)} · 品牌：{plan.brandName}
          </p>
        </div>
        <div className="vyr-actions">
          {isAdopted && !hasCommand && !isExpired && (
            <Link className="vyr-btn-secondary is-s" to={planCommandLink(plan.taskId, plan.id)}>
              从计划准备指令
            </Link>
          )}
          {isAdopted && template?.available && (
            <Link className="vyr-btn-secondary is-s" to="/generation">
              选择专用指令生成文章
            </Link>
          )}
          <Button
            small
            kind="quiet"
            disabled={locked || (!isAdopted && isExpired)}
            onClick={onToggle}
          >
            {isAdopted ? '暂不处理' : '恢复计划'}
          </Button>
        </div>
      </div>
      <div className="dense soft grid gap-1">
        {!isAdopted && <p>此标记保留执行记录；已经提交的生文或投稿任务仍由原队列管理。</p>}
        {isExpired && (
          <p className="text-warning">
            原建议已过期或来源变化，历史记录保留；请核对新的监控建议后再准备内容。
          </p>
        )}
        {template && (
          <p>
            专用指令：<b>{template.available ? template.name : '已删除'}</b> · 当前关联知识{' '}
            {template.knowledgeIds.length} 条。
            {!template.available && '原有执行记录仍保留；需要新内容时请重新监控并建立新计划。'}
          </p>
        )}
        <PlanActivity plan={plan} />
      </div>
      <Fold summary="查看当时证据">
        <div className="grid grid-cols-1 gap-3 wide:grid-cols-2">
          {plan.evidence.map((answer, index) => (
            <KeptAnswerView
              key={index}
              heading={<EngineMark engine={answer.engine} />}
              state={answer.mentioned ? '已提及' : '未识别到品牌'}
              answer={answer}
            />
          ))}
        </div>
        {plan.hiddenEvidenceCount > 0 && (
          <p className="dense muted">有 {plan.hiddenEvidenceCount} 条原证据已隐藏，不再展示。</p>
        )}
      </Fold>
    </li>
  )
}

/** What came of the plan's command, from left to right. */
function PlanActivity({ plan: { generations, articles, publications } }: { plan: SavedPlan }) {
  return (
    <>
      <p>
        生成任务 <b>{generations.length}</b> 次 · 产出文章 <b>{articles.length}</b> 篇 · 发布回执{' '}
        <b>{publications.length}</b> 条。
        <span className="muted">内容生成与发布记录仅说明执行进度，不代表监控效果已改善。</span>
      </p>
      {generations.length + articles.length + publications.length > 0 && (
        <div className="vyr-evidence mt-1 grid grid-cols-1 gap-x-6 gap-y-2 wide:grid-cols-3">
          <ul aria-label="生成任务">
            {generations.map(({ createdAt, status, articleCount }, index) => (
              <li key={index}>
                {localTime(createdAt)}：{PLAN_ACTIVITY_STATUS_LABELS[status] ?? status}，已产出{' '}
                {articleCount} 篇
              </li>
            ))}
          </ul>
          <ul aria-label="产出文章">
            {articles.map(({ title, available }, index) => (
              <li key={index}>
                {available ? <Link to="/generation/articles">{title}</Link> : title}
              </li>
            ))}
          </ul>
          <ul aria-label="发布回执">
            {publications.map((publication, index) => (
              <Receipt key={index} publication={publication} />
            ))}
          </ul>
        </div>
      )}
    </>
  )
}

function Receipt({ publication }: { publication: Publication }) {
  const { platform, verification, url } = publication
  const witness = VERIFICATION_LABELS[verification]
  return (
    <li>
      {isPlatformKey(platform) ? platformDisplayName(platform) : '发布平台'}：
      {publicationStatusLabel(publication)}
      {witness && `（${witness}）`}
      {safeHref(url) && <OutsideLink url={url}> 查看平台结果</OutsideLink>}
    </li>
  )
}

function planCommandLink(taskId: string, planId: string): string {
  return `/command?${new URLSearchParams({ monitorTask: taskId, monitorPlan: planId })}`
}
