import { useState } from 'react'
import type { MonitorFacet } from '#bridge/monitor-channel.ts'
import type { EngineKey } from '#bridge/platforms.ts'
import { localTime, localTimeZone } from '../../../../domain/time/local-time.ts'
import { engineShortLabel } from '../../../../domain/monitor-engines.ts'
import { Button } from '../../../../ui/controls/Button.tsx'
import { CheckBox } from '../../../../ui/controls/CheckBox.tsx'
import { Input } from '../../../../ui/controls/Field.tsx'
import { InlineMessage } from '../../../../ui/status/InlineMessage.tsx'
import { Note } from '../../../../ui/status/Note.tsx'
import type { DesktopJob } from '../desktop-job.ts'
import { useDailySchedules, type DailySchedule, type PricedChange } from './use-daily-schedules.ts'

interface MonitorSchedulePanelProps {
  facet: MonitorFacet
  token: string
  job: DesktopJob
  jobs: readonly DesktopJob[]
  /** Those selected for the job. */
  engines: EngineKey[]
}

type Daily = ReturnType<typeof useDailySchedules>

const engineNames = (engines: readonly string[]) => engines.map(engineShortLabel).join('、')

/** Has this computer ask a task's questions every day, at a price that the user has confirmed. */
export function MonitorSchedulePanel({ facet, token, ...subject }: MonitorSchedulePanelProps) {
  const daily = useDailySchedules(facet, token, subject.job)
  const { schedules, unitCost, pending } = daily
  return (
    <details className="px-5 py-2" data-monitor-schedule>
      <summary className="h-7 font-semibold">每日自动监控{stateSuffix(schedules)}</summary>
      <div className="dense grid grid-cols-1 gap-3 pt-1 pb-2">
        <p className="cap muted">
          此电脑登录并运行 VYR
          时自动执行。离线遗漏的计划全部补跑，按原计划时间依次执行；回答反映实际补跑时的结果。单价上涨时先暂停，确认新价格后继续；已领取的执行保留原单价。
        </p>
        <div className="vyr-actions">
          <span>
            {unitCost
              ? `当前单价：${unitCost} 算力/成功回传的提问词`
              : '暂未取得当前单价，仍可暂停计划。'}
          </span>
          <Button
            small
            kind="quiet"
            icon="refresh-cw"
            disabled={daily.saving}
            onClick={daily.refresh}
          >
            刷新计划和单价
          </Button>
        </div>
        {schedules.map((schedule) => (
          <ScheduleRow key={schedule.id} schedule={schedule} daily={daily} />
        ))}
        <NewSchedule {...subject} daily={daily} />
        {pending && <PriceConfirmation pending={pending} daily={daily} />}
        <InlineMessage {...daily.message} />
        <InlineMessage ok={false} text={daily.loadError} />
      </div>
    </details>
  )
}

function stateSuffix(schedules: readonly DailySchedule[]): string {
  if (schedules.some(({ pricePause }) => pricePause)) return ' · 价格待确认'
  return schedules.some(({ enabled }) => enabled) ? ' · 已启用' : ''
}

function ScheduleRow({ schedule, daily }: { schedule: DailySchedule; daily: Daily }) {
  const { id, time, enabled, questionCount, engines, pricePause } = schedule
  const { unitCost, saving } = daily
  const resume = () => {
    if (!unitCost) return
    const change = { scheduleId: id, enabled: true }
    daily.propose({ title: `恢复每日 ${time} 计划`, change, unitCost, questionCount, engines })
  }
  return (
    <div className="vyr-actions border-t border-line pt-3">
      <div className="min-w-60 flex-1">
        <p>
          <b className="num mr-2">每天 {time}</b> {questionCount} 个提问词 · {engineNames(engines)}
        </p>
        <p className="cap muted">
          {enabled ? '下次待执行：' : '已暂停，遗漏计划保留：'}
          {localTime(schedule.nextDueAt)} · {schedule.timeZone}
        </p>
        {pricePause && (
          <p className="cap text-warning">
            {pricePause.reason === 'price-increased'
              ? `单价从 ${pricePause.previousUnitCost} 涨到 ${pricePause.currentUnitCost} 算力，计划已暂停。`
              : '旧计划尚未记录计费单价，请确认当前价格后继续。'}
          </p>
        )}
        {schedule.isBlocked && (
          <p className="cap text-warning">
            部分提问词已删除，遗漏计划保留。请核对现有提问词，暂停此计划后重新选择并新建。
          </p>
        )}
      </div>
      {enabled ? (
        <Button small disabled={saving} onClick={() => daily.pause(id)}>
          暂停计划
        </Button>
      ) : (
        <Button small disabled={saving || !unitCost} onClick={resume}>
          {pricePause ? '确认新价格并恢复' : '恢复计划'}
        </Button>
      )}
    </div>
  )
}

type NewScheduleProps = Pick<MonitorSchedulePanelProps, 'job' | 'jobs' | 'engines'> & {
  daily: Daily
}

function NewSchedule({ job, jobs, engines, daily }: NewScheduleProps) {
  const [time, setTime] = useState('09:00')
  const [wholeTask, setWholeTask] = useState(false)
  const timeZone = localTimeZone()
  const { unitCost } = daily

  const create = () => {
    if (!unitCost) return
    const asked = wholeTask ? jobs.filter(({ taskId }) => taskId === job.taskId) : [job]
    const questionIds = [...new Set(asked.map(({ questionId }) => questionId))]
    daily.propose({
      title: `创建每日 ${time} 计划`,
      change: { enabled: true, time, timeZone, questionIds, engines, catchUp: 'all' },
      unitCost,
      questionCount: questionIds.length,
      engines,
    })
  }

  return (
    <fieldset
      className="vyr-actions border-t border-line pt-3"
      disabled={daily.saving || daily.pending !== undefined}
    >
      每天
      <Input
        small
        className="w-auto"
        type="time"
        aria-label="每日监控时间"
        value={time}
        onChange={(event) => setTime(event.target.value)}
      />
      <span className="muted mr-2">{timeZone}</span>
      <CheckBox checked={wholeTask} onChange={(event) => setWholeTask(event.target.checked)}>
        包含此任务全部提问词
      </CheckBox>
      <Button
        small
        className="ml-auto"
        disabled={engines.length === 0 || !time || !unitCost}
        onClick={create}
      >
        创建每日计划
      </Button>
      <p className="cap muted w-full">{`使用上方选中的引擎：${engineNames(engines) || '请先选择引擎'}。同一提问词按成功回传计费，每天保留独立历史。`}</p>
    </fieldset>
  )
}

function PriceConfirmation({ pending, daily }: { pending: PricedChange; daily: Daily }) {
  const { title, unitCost, questionCount, engines } = pending
  return (
    <Note tone="warning" role="region" aria-label="确认计划计费">
      <b>{title}</b>
      <p>{`确认单价 ${unitCost} 算力/提问词；每次 ${questionCount} 个，全部成功最多 ${unitCost * questionCount} 算力。遗漏的计划仍会依次补跑。`}</p>
      <p>此计划使用：{engineNames(engines)}</p>
      <div className="vyr-actions mt-2">
        <Button small kind="primary" busy={daily.saving} onClick={() => daily.confirm(pending)}>
          {daily.saving ? '正在保存…' : '确认价格并继续'}
        </Button>
        <Button small disabled={daily.saving} onClick={daily.withdraw}>
          暂不继续
        </Button>
      </div>
    </Note>
  )
}
