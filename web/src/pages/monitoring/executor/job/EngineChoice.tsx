import type { EngineKey } from '#bridge/platforms.ts'
import { engineShortLabel } from '../../../../domain/monitor-engines.ts'
import { Filter } from '../../../../ui/controls/Filter.tsx'
import type { JobSectionProps } from './job-section.ts'

export function EngineChoice({ executor, job, selection }: JobSectionProps) {
  const { locked, rows, selected } = selection
  const isSupported = executor.facet?.selectionVersion === 1
  const isFixed =
    !isSupported || locked || executor.acting || executor.run?.busy || executor.queueBusy
  // To choose one of these again costs again, so nobody is urged to who hasn't unticked them all.
  const isAnswered =
    !executor.manualEngines[job.id] &&
    rows.some(({ completed, available }) => completed && available)
  const toggle = (engine: EngineKey) => {
    const chosen = selected.includes(engine)
      ? selected.filter((other) => other !== engine)
      : [...selected, engine]
    const isSuggestion = rows.every((row) => row.suggested === chosen.includes(row.engine))
    executor.chooseEngines(job.id, isSuggestion ? undefined : chosen)
  }

  return (
    <section className="vyr-card-body grid grid-cols-1 gap-2" data-monitor-engine-selection>
      <div className="vyr-actions">
        <h3>本次执行的 AI 引擎</h3>
        <span className="dense muted num">
          已选 {selected.length} / {rows.length}
        </span>
      </div>
      <div className="vyr-actions">
        {rows.map((row) => (
          <Filter
            key={row.engine}
            className="h-auto min-h-7 max-w-full py-0.5 text-left whitespace-normal"
            data-monitor-select-engine={row.engine}
            pressed={row.selected}
            disabled={isFixed || !row.available}
            onClick={() => toggle(row.engine)}
          >
            {`${row.selected ? '✓ ' : ''}${engineShortLabel(row.engine)} · ${row.reason}`}
          </Filter>
        ))}
      </div>
      <div className="cap muted">
        {locked && <p>当前执行的引擎已固定，继续执行会恢复原进度。</p>}
        {isSupported && !locked && (
          <p>
            默认只选未完成的已登录引擎；可手动选中已完成的引擎再次执行，历史结果保留。已保存的会话会在执行前检测。队列按钮只处理待执行任务。
          </p>
        )}
        {!isSupported && <p>当前客户端不支持引擎选择，请更新客户端后执行。</p>}
        {!locked && selected.length === 0 && !isAnswered && (
          <p className="text-warning">请至少选择一个已登录或已保存会话的引擎。</p>
        )}
      </div>
    </section>
  )
}
