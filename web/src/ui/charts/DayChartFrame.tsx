import { Suspense, type ReactNode } from 'react'
import { valueText, type ChartRow, type DrawnSeries } from './chart-series.ts'
import { ChartLegend } from './ChartLegend.tsx'

interface DayChartFrameProps {
  label: string
  rows: readonly ChartRow[]
  series: readonly DrawnSeries[]
  /** The drawing, which may still be loading. */
  children: ReactNode
}

/** What stands around a drawing: its name, its legend, and its numbers for whoever can't see it. */
export function DayChartFrame({ label, rows, series, children }: DayChartFrameProps) {
  return (
    <figure className="vyr-chart" aria-label={label}>
      <ChartLegend entries={series} />
      <div className="vyr-chart-drawing" aria-hidden="true">
        <Suspense>{children}</Suspense>
      </div>
      <div className="sr-only">
        <table>
          <thead>
            <tr>
              <th>日期</th>
              {series.map(({ key, name }) => (
                <th key={key}>{name}</th>
              ))}
            </tr>
          </thead>
          <tbody>
            {rows.map((row) => (
              <tr key={row.date}>
                <th scope="row">{row.date}</th>
                {series.map((one) => (
                  <td key={one.key}>{valueText(row, one)}</td>
                ))}
              </tr>
            ))}
          </tbody>
        </table>
      </div>
    </figure>
  )
}
