import type { WebsiteAnalytics } from '../../../contracts/website/analytics.ts'
import { ChartLegend } from '../../../ui/charts/ChartLegend.tsx'
import { EmptyState } from '../../../ui/status/EmptyState.tsx'
import { visitorColor } from './visit-labels.ts'

const BAR_MAX_PX = 130
const BAR_MIN_PX = 4

/** From the bottom of a bar to its top. */
const SEGMENTS = [
  { key: 'human', name: '人工' },
  { key: 'ai_crawler', name: 'AI爬虫' },
  { key: 'crawler', name: '普通爬虫' },
] as const

export function VisitTrend({ days }: { days: WebsiteAnalytics['trend'] }) {
  if (days.length === 0) return <EmptyState icon="chart-column" text="暂无访问数据" />
  const scale = Math.max(1, ...days.map(({ total }) => total))

  return (
    <div className="grid gap-4">
      <ChartLegend
        entries={SEGMENTS.map(({ key, name }) => ({
          name,
          color: visitorColor(key),
          mark: 'block',
        }))}
      />
      <div
        role="group"
        aria-label="按日访问走势"
        className="flex items-end gap-1 max-sm:overflow-x-auto"
      >
        {days.map((day) => {
          const title = `${day.date} 总访问 ${day.total}`
          const height = Math.max(BAR_MIN_PX, Math.round((day.total / scale) * BAR_MAX_PX))
          return (
            <div
              key={day.date}
              className="grid max-w-10 min-w-0 flex-1 max-sm:min-w-3.5 justify-items-center gap-2"
            >
              <div
                role="img"
                title={title}
                aria-label={`${title}，人工 ${day.human}，AI爬虫 ${day.ai_crawler}，普通爬虫 ${day.crawler}`}
                className="flex w-full flex-col-reverse overflow-hidden rounded-t-[3px] bg-inset"
                style={{ height }}
              >
                {SEGMENTS.map(({ key }) => (
                  <span
                    key={key}
                    style={{
                      height: `${Math.max(0, day[key] / (day.total || 1)) * 100}%`,
                      background: visitorColor(key),
                    }}
                  />
                ))}
              </div>
              <span className="muted cap num rotate-180 leading-none [writing-mode:vertical-rl]">
                {day.date.slice(5)}
              </span>
            </div>
          )
        })}
      </div>
    </div>
  )
}
