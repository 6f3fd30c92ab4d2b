import { Link } from 'react-router'
import type { PlanView, PlanRound } from '#bridge/publishing-plans.ts'
import { formatBeijingTime } from '../../../domain/time/beijing-time.ts'
import { usePublishingQueue } from '../../../features/publishing-queue/publishing-queue.tsx'
import { Button } from '../../../ui/controls/Button.tsx'
import { useLocalPaging } from '../../../ui/lists/ListPagination.tsx'
import { Chip } from '../../../ui/status/Chip.tsx'
import { Note } from '../../../ui/status/Note.tsx'
import { Progress } from '../../../ui/status/Progress.tsx'
import { LocalPager } from '../controls/LocalPager.tsx'
import { memberLabel, PLAN_STATE_LABELS, versionOf } from './planning.ts'
import type { PlanningProps } from './PlanningDialog.tsx'

const LOOKS = {
  unconfirmed: { tone: 'warning' },
  expired: { tone: 'neutral' },
  completed: { tone: 'neutral', icon: 'check' },
  enabled: { tone: 'success' },
  paused: { tone: 'neutral', icon: 'pause' },
} as const

type PlanCardProps = PlanningProps & { plan: PlanView }

export function PlanCard(props: PlanCardProps) {
  const { plan, snapshot } = props
  const { config } = plan
  const queue = usePublishingQueue()
  const group = snapshot.groups.find(({ id }) => id === config.groupId)
  const notes = [
    plan.enabled && !queue.state?.enabled && '发布助手未开启，本计划暂不选稿。',
    plan.hasPending &&
      !snapshot.canReschedulePending &&
      '调整待核实计划的时间需要更新桌面客户端，原请求继续保留。',
    plan.loginFailureReview &&
      !snapshot.canReviewLoginFailures &&
      '核对失败并恢复计划需要更新桌面客户端，原失败任务继续保留。',
    group?.version !== plan.groupVersion && '分组已更新，本计划仍使用以上账号快照。',
  ].filter(Boolean)

  return (
    <li
      className={
        plan.state === 'unconfirmed' || plan.loginFailureReview ? 'is-attention' : undefined
      }
      data-plan-id={plan.id}
    >
      <div className="dense grid min-w-0 grow gap-2">
        <div className="vyr-actions">
          <h3 className="vyr-publish-title">{config.name}</h3>
          <Chip {...LOOKS[plan.state]}>{PLAN_STATE_LABELS[plan.state]}</Chip>
          <span className="muted num ml-auto">{`下次时间：${formatBeijingTime(plan.nextAt)} · 截止：${formatBeijingTime(config.endsAt)}`}</span>
        </div>
        <div className="flex flex-wrap items-center gap-1.5">
          <span className="soft wrap-anywhere">
            分组：<b>{plan.groupName}</b>
          </span>
          {plan.members.map((member) => (
            <Chip key={member.id}>{memberLabel(member)}</Chip>
          ))}
        </div>
        <div className="max-w-xl">
          <Progress
            label="安排进度"
            value={plan.rounds}
            max={config.maxRounds}
            text={`每隔 ${config.everyDays} 天选最多 ${config.articlesPerRound} 篇 · 已安排 ${plan.rounds}/${config.maxRounds} 轮`}
          />
        </div>
        {plan.message && <p className="soft">{plan.message}</p>}
        {notes.length > 0 && <Note>{notes.join('')}</Note>}
        <PlanButtons {...props} />
        {plan.history.length > 0 && <PlanHistoryList rounds={plan.history} />}
      </div>
    </li>
  )
}

function PlanButtons({ plan, snapshot, planning: { busy, locked, open, change } }: PlanCardProps) {
  const needsReview = Boolean(plan.loginFailureReview)
  const cannotStart =
    plan.state === 'expired' ||
    plan.state === 'completed' ||
    (needsReview && !snapshot.canReviewLoginFailures)
  const isFixed = locked || plan.enabled || plan.hasPending
  const send = (action: 'pausePlan' | 'enablePlan' | 'deletePlan') =>
    change({ action, ...versionOf(plan) })
  return (
    <div className="vyr-actions">
      {plan.enabled ? (
        // Also while the service is away, and with it the list: what runs can always be stopped.
        <Button small icon="pause" disabled={busy} onClick={() => send('pausePlan')}>
          暂停计划
        </Button>
      ) : (
        <Button
          small
          kind="primary"
          soft
          disabled={locked || cannotStart}
          onClick={() => (needsReview ? open({ kind: 'review', plan }) : send('enablePlan'))}
        >
          {needsReview ? '核对失败并恢复' : '启用计划'}
        </Button>
      )}
      <Button small disabled={isFixed} onClick={() => open({ kind: 'plan', plan })}>
        编辑计划
      </Button>
      {plan.hasPending && (
        <>
          <Button
            small
            disabled={locked || plan.enabled || !snapshot.canReschedulePending}
            onClick={() => open({ kind: 'reschedule', plan })}
          >
            调整计划时间
          </Button>
          <span className="cap muted">
            {plan.enabled ? '先暂停计划，再调整时间。' : '时间调整后仍保持暂停。'}
          </span>
        </>
      )}
      <Link className="ml-auto" to="/publishing/records">
        查看发布结果
      </Link>
      <Button small kind="danger" soft disabled={isFixed} onClick={() => send('deletePlan')}>
        删除计划
      </Button>
    </div>
  )
}

function PlanHistoryList({ rounds }: { rounds: readonly PlanRound[] }) {
  const paging = useLocalPaging(rounds, '')
  return (
    <details className="soft">
      <summary>{`最近安排记录（${rounds.length}）`}</summary>
      <ol className="cap num grid gap-1">
        {paging.items.map((round) => (
          <li key={round.requestId}>{describeRound(round)}</li>
        ))}
      </ol>
      <LocalPager compact paging={paging} label="安排记录分页" unit="条记录" />
    </details>
  )
}

function describeRound({ at, created, skipped, published, failed, uncertain }: PlanRound): string {
  const isCounted = (published ?? failed ?? uncertain) !== undefined
  const outcomes = isCounted
    ? `；已发布 ${published ?? 0}、失败 ${failed ?? 0}、待核实 ${uncertain ?? 0}`
    : ''
  return `${formatBeijingTime(at)}：创建 ${created} 个任务，跳过 ${skipped} 个目标${outcomes}（入队不代表发表成功）`
}
