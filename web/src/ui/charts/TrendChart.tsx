import { lazy } from 'react'
import { chartColor, type ChartRow, type Series } from './chart-series.ts'
import { DayChartFrame } from './DayChartFrame.tsx'

const TrendDrawing = lazy(() => import('./drawings/TrendDrawing.tsx'))

interface TrendChartProps<Row> {
  label: string
  rows: readonly Row[]
  /** A percentage, as an area on the left axis from 0 to 100. */
  share: Omit<Series<Row>, 'unit'>
  /** Whole numbers, as a dashed line on the right axis. */
  count: Series<Row>
}

/** A share and a count over days. Up to twelve values of a series are marked as points. */
export function TrendChart<Row extends ChartRow>(props: TrendChartProps<Row>) {
  const { label, rows } = props
  const share = { ...props.share, unit: '%', color: chartColor(0), mark: 'line' } as const
  const count = { ...props.count, color: chartColor(1), mark: 'dashes' } as const
  return (
    <DayChartFrame label={label} rows={rows} series={[share, count]}>
      <TrendDrawing rows={rows} share={share} count={count} />
    </DayChartFrame>
  )
}
