import type { ReactNode } from 'react'
import { Link } from 'react-router'
import type { PlanView } from '#bridge/publishing-plans.ts'
import { errorMessage } from '../../../api/replies.ts'
import {
  isTaskDeleted,
  type PublishTaskRecord,
} from '../../../contracts/publishing/publishing-task.ts'
import { beijingDay, beijingFields } from '../../../domain/time/beijing-time.ts'
import { platformDisplayName } from '../../../domain/platform-catalogue.ts'
import { isTaskAccountBound } from '../../../features/platform-accounts/account-tasks.ts'
import { Button } from '../../../ui/controls/Button.tsx'
import { useResource } from '../../../ui/hooks/use-resource.ts'
import { Card } from '../../../ui/layout/Card.tsx'
import { Chip } from '../../../ui/status/Chip.tsx'
import { Note } from '../../../ui/status/Note.tsx'
import { groupBy } from '../../../domain/group-by.ts'
import type { WorkspaceData } from '../data/use-workspace-data.ts'
import { callPlanning, PLANNING_POLL_MS, supportsPlanning } from '../plans/planning.ts'
import { StatusChip } from '../tasks/StatusChip.tsx'
import { canReschedule, hasLostAccount, taskStatusPresentation } from '../tasks/task-status.ts'
import { weekHeading } from './calendar-week.ts'
import { projectPlanOccurrences, type PlanOccurrence } from './plan-occurrences.ts'

const WEEKDAYS = ['周一', '周二', '周三', '周四', '周五', '周六', '周日']

interface PublishCalendarProps {
  days: readonly string[]
  listing: WorkspaceData
  onMove: (weeks: number) => void
  onReschedule: (task: PublishTaskRecord) => void
}

/** One week of scheduled tasks, and of the rounds that this computer's plans are expected to run. */
export function PublishCalendar({ days, listing, onMove, onReschedule }: PublishCalendarProps) {
  const { plans, loading, error } = useLocalPlans()
  const { occurrences, failure } = project(plans, days)
  const unconfirmed = plans.filter(({ hasPending }) => hasPending).length
  const tasks = listing.tasks
    .filter((task) => !isTaskDeleted(task))
    .toSorted((a, b) => a.scheduledAt.localeCompare(b.scheduledAt) || a.id.localeCompare(b.id))
  const tasksByDay = groupBy(tasks, ({ scheduledAt }) => beijingFields(scheduledAt).day)
  const isMovable = (task: PublishTaskRecord) =>
    canReschedule(task) && isTaskAccountBound(task, listing.accounts)

  return (
    <>
      {!supportsPlanning() && (
        <Note>本机周期计划需在桌面客户端查看，已有文章排期仍可正常管理。</Note>
      )}
      {(error || failure) && (
        <Note tone="danger" role="alert">{`${error || failure}；已排期文章仍可查看。`}</Note>
      )}
      {unconfirmed > 0 && (
        <Note tone="warning">
          {`${unconfirmed} 条周期计划的入队结果待核实，暂不预测后续场次。`}
          <Link to="/publishing/plans">去核对计划</Link>
        </Note>
      )}
      <Card aria-label="发布日历">
        <div className="vyr-card-head">
          <Button small data-quick icon="chevron-left" onClick={() => onMove(-1)}>
            上一周
          </Button>
          <h2 className="num" aria-live="polite">
            {weekHeading(days)}
          </h2>
          <Button
            small
            data-quick
            icon="chevron-right"
            className="flex-row-reverse"
            onClick={() => onMove(1)}
          >
            下一周
          </Button>
          <div className="dense ml-auto flex gap-4">
            <Link to="/publishing">选择文章排期</Link>
            <Link to="/publishing/plans">管理周期计划</Link>
          </div>
        </div>
        <p className="vyr-subbar muted">
          已排期显示具体文章、账号和时间；本机周期计划显示预计选稿时点，文章到时再选择。实际执行还遵循发布助手的限额。
          {loading && <span role="status">正在读取本机周期计划…</span>}
        </p>
        <div className="vyr-scroll">
          <ol className="vyr-publish-week" aria-busy={listing.loading}>
            {days.map((day, index) => (
              <li key={day} aria-current={day === beijingDay() ? 'date' : undefined}>
                <h3>
                  {WEEKDAYS[index]} <b>{Number(day.slice(8))}</b>
                </h3>
                {tasksByDay.get(day)?.map((task) => (
                  <TaskEntry
                    key={task.id}
                    task={task}
                    isLost={hasLostAccount(task, listing.accounts)}
                  >
                    {isMovable(task) && (
                      <Button small disabled={listing.locked} onClick={() => onReschedule(task)}>
                        修改排期
                      </Button>
                    )}
                  </TaskEntry>
                ))}
                {occurrences
                  .filter((occurrence) => occurrence.day === day)
                  .map((occurrence) => (
                    <PlanEntry key={occurrence.key} occurrence={occurrence} />
                  ))}
              </li>
            ))}
          </ol>
        </div>
      </Card>
    </>
  )
}

/** Plans that couldn't be read again forecast nothing. */
function useLocalPlans() {
  const { data, loading, error } = useResource('plans', () => callPlanning({ action: 'list' }), {
    enabled: supportsPlanning(),
    failure: '本机周期计划暂时无法读取',
    poll: { everyMs: PLANNING_POLL_MS },
  })
  return { plans: error ? [] : (data?.plans ?? []), loading, error }
}

function project(plans: readonly PlanView[], days: readonly string[]) {
  try {
    return { occurrences: projectPlanOccurrences(plans, days[0]!, days[6]!), failure: '' }
  } catch (error) {
    return { occurrences: [], failure: errorMessage(error, '本机周期计划无法显示') }
  }
}

function TaskEntry({
  task,
  isLost,
  children,
}: {
  task: PublishTaskRecord
  isLost: boolean
  children: ReactNode
}) {
  return (
    <article>
      <b title={task.title}>{`${beijingFields(task.scheduledAt).clock} · ${task.title}`}</b>
      <p>{`${platformDisplayName(task.platformKey)} · ${task.accountName}`}</p>
      {isLost ? (
        <Chip tone="warning">账号失效，等待处理</Chip>
      ) : (
        <StatusChip status={taskStatusPresentation(task)} />
      )}
      {children}
    </article>
  )
}

function PlanEntry({ occurrence: { plan, at, overdue } }: { occurrence: PlanOccurrence }) {
  return (
    <article className="is-forecast">
      <b>{`${beijingFields(at).clock} · 周期选稿`}</b>
      <p>{plan.config.name}</p>
      <p>{plan.members.map(({ accountName }) => accountName).join('、')}</p>
      <p>{`每账号最多 ${plan.config.articlesPerRound} 篇 · ${overdue ? '已过计划时间，等待安排' : '到时选择新稿'}`}</p>
      <Link to="/publishing/plans">查看周期计划</Link>
    </article>
  )
}
