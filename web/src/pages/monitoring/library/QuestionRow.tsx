import type { MonitorJob, MonitorResultRow } from '../../../contracts/monitoring/monitor-records.ts'
import { localTime } from '../../../domain/time/local-time.ts'
import { classNames } from '../../../ui/class-names.ts'
import { Button } from '../../../ui/controls/Button.tsx'
import { CheckBox } from '../../../ui/controls/CheckBox.tsx'
import { toggleGroupSelection } from '../../../ui/lists/group-selection.ts'
import { Chip, type Tone } from '../../../ui/status/Chip.tsx'
import { AnswerText } from '../shared/evidence/AnswerText.tsx'
import { EngineMark, OutsideLink } from '../shared/evidence/marks.tsx'
import { mentionRate } from '../shared/report/report-rows.ts'
import { latestAsking } from './library-data.ts'
import type { MonitorLibrary } from './use-monitor-library.ts'

const LIBRARY_JOB_STATUS_LABELS: Record<string, [label: string, tone: Tone]> = {
  queued: ['等待桌面端执行', 'warning'],
  running: ['正在执行', 'running'],
  done: ['已完成', 'success'],
  failed: ['执行失败', 'danger'],
  cancelled: ['已取消', 'warning'],
}

interface QuestionRowProps {
  id: string
  question: string
  library: MonitorLibrary
  expanded: boolean
  onToggle: () => void
}

/** A question with how its latest asking stands. Its answers open over the whole width below it. */
export function QuestionRow({ id, question, library, expanded, onToggle }: QuestionRowProps) {
  const { job, rows } = latestAsking(library.progress, id)
  const [label, tone] = job
    ? (LIBRARY_JOB_STATUS_LABELS[job.status] ?? [job.status, 'warning'])
    : ['待桌面端执行']
  const isOpen = job?.status === 'queued' || job?.status === 'running'
  // Engines that nobody had chosen are waited for, or asked later: what the others answered is there.
  const isReadable = !isOpen || rows.length > 0
  return (
    <>
      <div className="flex items-center gap-2 border-b border-line py-2.5 pr-3 pl-5">
        <div className="grid min-w-0 flex-1 gap-1 self-start">
          <CheckBox
            className="wrap-anywhere"
            checked={library.ticked.includes(id)}
            disabled={library.ticksLocked}
            onChange={() => library.setTicked(toggleGroupSelection(library.ticked, [id]))}
          >
            {question}
          </CheckBox>
          <div
            className={classNames(
              'vyr-actions cap muted num gap-y-0.5 pl-6',
              library.awaitsProgress && 'invisible',
            )}
          >
            <Chip tone={tone}>{label}</Chip>
            <span className="soft">提及率 {mentionRate(rows)}%</span>
            <span>{progressText(job)}</span>
          </div>
        </div>
        {job && isOpen && (
          <Button
            small
            kind="danger"
            soft
            disabled={library.cancelling}
            onClick={() =>
              library.cancel(
                job,
                rows.some(({ error }) => error === ''),
              )
            }
          >
            取消执行
          </Button>
        )}
        {job && isReadable && (
          <Button small kind="quiet" aria-expanded={expanded} onClick={onToggle}>
            {expanded ? '收起回答' : '查看回答'}
          </Button>
        )}
      </div>
      {expanded && isReadable && (
        <section className="vyr-card-body col-span-full grid grid-cols-1 gap-3 border-b border-line">
          <h3 className="font-semibold wrap-anywhere">{question}</h3>
          {rows.length === 0 && <p className="muted">暂无回答</p>}
          {rows.map((row) => (
            <Answer key={row.id} row={row} />
          ))}
        </section>
      )}
    </>
  )
}

function progressText(job: MonitorJob | undefined): string {
  if (!job) return '尚未下发到桌面端'
  return job.status === 'running' ? `执行进度 ${job.progress}%` : localTime(job.updatedAt)
}

function Answer({ row }: { row: MonitorResultRow }) {
  const verdict = row.mentioned ? '已提及品牌' : '未提及品牌'
  return (
    <article className="vyr-evidence grid grid-cols-1 gap-2">
      <p className="dense soft">
        <EngineMark engine={row.engine} /> · {row.error ? '执行失败' : verdict}
      </p>
      {row.error ? <p className="err">{row.error}</p> : <AnswerText text={row.answer} />}
      <div className="vyr-actions dense gap-x-4 gap-y-1 empty:hidden">
        {row.citations.map(({ title, url }, index) => (
          <OutsideLink key={index} url={url}>
            {title || url}
          </OutsideLink>
        ))}
      </div>
    </article>
  )
}
