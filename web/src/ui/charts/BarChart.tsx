import { lazy } from 'react'
import { chartColor, type ChartRow, type DrawnSeries, type Series } from './chart-series.ts'
import { DayChartFrame } from './DayChartFrame.tsx'

const BarDrawing = lazy(() => import('./drawings/BarDrawing.tsx'))

const TONE_COLORS = { good: 'var(--chart-3)', bad: 'var(--chart-5)' }

interface BarChartProps<Row> {
  label: string
  rows: readonly Row[]
  /** Without a tone the series take the chart colours in order. */
  series: readonly (Series<Row> & { tone?: keyof typeof TONE_COLORS })[]
}

/** Counts per day, with the bars of one day side by side. */
export function BarChart<Row extends ChartRow>({ label, rows, series }: BarChartProps<Row>) {
  const drawn = series.map(({ tone, ...one }, index): DrawnSeries => ({
    ...one,
    color: tone ? TONE_COLORS[tone] : chartColor(index),
    mark: tone === 'bad' ? 'hatched' : 'block',
  }))
  return (
    <DayChartFrame label={label} rows={rows} series={drawn}>
      <BarDrawing rows={rows} series={drawn} />
    </DayChartFrame>
  )
}
