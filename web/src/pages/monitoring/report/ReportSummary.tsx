import type { ReactNode } from 'react'
import type { MonitorReportSummary } from '../../../contracts/monitoring/monitor-report.ts'
import { localTime } from '../../../domain/time/local-time.ts'
import { Card } from '../../../ui/layout/Card.tsx'
import { Stat } from '../../../ui/status/Stat.tsx'
import { RatioBar } from '../shared/report/RatioBar.tsx'
import { SENTIMENT_LABELS } from '../shared/report/report-rows.ts'

/** Stands below the brand's name. */
export function reportSubtitle(brandDomain: string, lastRunAt: string): string {
  const lastRun = lastRunAt ? `上次执行: ${localTime(lastRunAt)}` : '从未执行'
  return brandDomain ? `${brandDomain} · ${lastRun}` : lastRun
}

const SENTIMENTS = [
  ['positive', 'var(--chart-3)'],
  ['neutral', 'var(--line-control)'],
  ['negative', 'var(--chart-5)'],
] as const

interface ReportSummaryProps {
  figures: MonitorReportSummary
  /** The last figure: only the owner's leads anywhere. */
  competitors: ReactNode
}

export function ReportSummary({ figures, competitors }: ReportSummaryProps) {
  return (
    <>
      <div className="vyr-card vyr-figures grid-cols-[repeat(auto-fit,minmax(120px,1fr))]">
        <Stat label="提问次数" value={figures.totalQuestions} />
        <Stat label="提及率" value={`${figures.mentionRate}%`} />
        <Stat label="联系方式曝光" value={figures.contactExposureCount} />
        <Stat label="自家官网引用" value={figures.ownCitationTotal} />
        {competitors}
      </div>
      <div className="grid gap-4 md:grid-cols-2">
        <Card title="提及位置">
          <div className="vyr-card-body grid gap-3">
            {([1, 3, 10] as const).map((place) => (
              <RatioBar
                key={place}
                label={`Top${place}`}
                count={figures[`top${place}Count`]}
                total={figures.mentionedCount}
              />
            ))}
          </div>
        </Card>
        <Card title="口碑倾向">
          <div className="vyr-card-body grid gap-3">
            {SENTIMENTS.map(([sentiment, color]) => (
              <RatioBar
                key={sentiment}
                label={SENTIMENT_LABELS[sentiment] ?? ''}
                count={figures[`${sentiment}Count`]}
                total={figures.totalQuestions}
                color={color}
              />
            ))}
          </div>
        </Card>
      </div>
    </>
  )
}
