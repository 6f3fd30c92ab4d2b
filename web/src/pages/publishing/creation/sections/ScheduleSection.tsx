import type { MaterialPreflightReply } from '../../../../contracts/preflight/preflight.ts'
import { formatBeijingTime } from '../../../../domain/time/beijing-time.ts'
import { CheckBox } from '../../../../ui/controls/CheckBox.tsx'
import { Note } from '../../../../ui/status/Note.tsx'
import { CountField } from '../../controls/CountField.tsx'
import { MomentFields } from '../../../../features/publishing-queue/MomentFields.tsx'
import type { FormProps } from '../creation-form.ts'

interface ScheduleSectionProps extends FormProps {
  check?: MaterialPreflightReply
  isFrozen: boolean
}

export function ScheduleSection(props: ScheduleSectionProps) {
  const { form, change } = props
  return (
    <section>
      <MomentFields labels={['排期日期（北京时间）', '时间']} value={form} onChange={change} />
      <CheckBox
        checked={form.batched}
        onChange={(event) => change({ batched: event.target.checked })}
      >
        按间隔分批排期
      </CheckBox>
      {form.batched && <BatchCadenceSection {...props} />}
    </section>
  )
}

function BatchCadenceSection({ form: { cadence }, change, check, isFrozen }: ScheduleSectionProps) {
  const schedule = check?.schedule
  const titleOf = (id: string) =>
    check?.checks.find(({ articleId }) => articleId === id)?.title ?? '文章'
  return (
    <>
      <div className="vyr-form-grid">
        <CountField
          label="每隔多少天"
          aria-label="排期间隔天数"
          max={90}
          value={cadence.everyDays}
          onChange={(everyDays) => change({ cadence: { ...cadence, everyDays } })}
        />
        <CountField
          label="每批文章数"
          max={50}
          value={cadence.articlesPerRound}
          onChange={(articlesPerRound) => change({ cadence: { ...cadence, articlesPerRound } })}
        />
      </div>
      <p className="cap muted">
        按勾选文章的先后顺序排期，同一篇文章的所选账号安排在同一批。已有记录的目标跳过，不重复投稿；全部批次须在未来365天内。
      </p>
      {schedule ? (
        <Note tone="success">
          <b>{`${schedule.rows.length} 篇文章 · ${schedule.taskCount} 条新任务 · 跳过 ${schedule.skipped} 个已有目标`}</b>
          {schedule.rows.map(({ articleId, scheduledAt, targetCount }) => (
            <p key={articleId} className="flex justify-between gap-4">
              <span>{titleOf(articleId)}</span>
              <span className="num soft flex-none">{`${formatBeijingTime(scheduledAt)} · ${targetCount} 个账号`}</span>
            </p>
          ))}
        </Note>
      ) : (
        <Note>
          {isFrozen
            ? '上次创建结果尚未确认，已保留原排期配置；请重试原请求核对结果。'
            : '点击“预览分批排期”核对日期和文章，预览不会创建任务。'}
        </Note>
      )}
      <p className="cap muted">
        本次只安排已选文章，不会自动补稿或重复循环。排期依赖客户端在线及发布助手设置；离线时不执行，上线后按原队列处理。
      </p>
    </>
  )
}
