import { localTime } from '../../../../domain/time/local-time.ts'
import { Chip } from '../../../../ui/status/Chip.tsx'
import { jobBadge } from '../desktop-job.ts'
import { engineSelection } from '../engine-selection.ts'
import { EngineChoice } from './EngineChoice.tsx'
import type { JobSectionProps } from './job-section.ts'
import { JobResults } from './JobResults.tsx'
import { MonitorSchedulePanel } from './MonitorSchedulePanel.tsx'
import { QueueButton, QueuePanel } from './QueueControls.tsx'
import { RunButtons, RunProgress } from './RunControls.tsx'

export function JobDetail({ executor, job }: Omit<JobSectionProps, 'selection'>) {
  const { facet, logins, manualEngines, run } = executor
  const selection = engineSelection(
    job,
    logins,
    manualEngines[job.id],
    run,
    facet?.repeatVersion === 1,
  )
  const section = { executor, job, selection }
  const { label, tone } = jobBadge(job)
  return (
    <div className="divide-y divide-line">
      <div className="vyr-card-head">
        <div className="min-w-60 flex-1">
          <h2>{job.question}</h2>
          <p className="dense muted num">
            {job.brandName || job.keyword} · 提交时间：{localTime(job.createdAt)}
          </p>
        </div>
        <QueueButton {...section} />
        <p className="cap muted w-full">
          队列执行会按所选引擎依次执行全部待执行提问词，品牌诊断的整包问题一次跑完；下方「执行当前提问词」只执行选中的这一题。
        </p>
      </div>
      <QueuePanel executor={executor} />
      <EngineChoice {...section} />
      <section className="vyr-card-body grid grid-cols-1 gap-2 py-3">
        <div className="vyr-actions justify-between">
          <div className="vyr-actions min-w-60 flex-1">
            <h3>提问词</h3>
            <span className="soft min-w-0 wrap-anywhere">{job.question}</span>
            <Chip tone={tone}>{label}</Chip>
          </div>
          {facet && <RunButtons {...section} facet={facet} />}
        </div>
        {run && <RunProgress run={run} />}
      </section>
      {facet?.scheduleVersion === 1 && (
        <MonitorSchedulePanel
          facet={facet}
          token={executor.token}
          job={job}
          jobs={executor.jobs}
          engines={selection.selected}
        />
      )}
      <JobResults executor={executor} jobId={job.id} />
    </div>
  )
}
