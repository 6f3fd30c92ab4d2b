// Only this folder imports the charting library, and it is only ever loaded with `lazy`: a page
// that shows no chart doesn't pay for it.
import { CartesianGrid, Tooltip, XAxis } from 'recharts'
import { valueText, type ChartRow, type DrawnSeries } from '../chart-series.ts'
import { Readout } from './Readout.tsx'

/** The numbers are reachable as text beside every drawing, so it is no stop for the keyboard. */
export const CANVAS = {
  responsive: true,
  width: '100%',
  height: '100%',
  accessibilityLayer: false,
} as const

export const AXIS = {
  axisLine: false,
  tickLine: false,
  tick: { fill: 'var(--chart-axis)', fontSize: 12 },
} as const

interface DayGridProps {
  rows: readonly ChartRow[]
  series: readonly DrawnSeries[]
}

/** The days, the horizontal lines and the read-out of the day under the pointer. */
export function DayGrid({ rows, series }: DayGridProps) {
  return (
    <>
      <CartesianGrid vertical={false} stroke="var(--chart-grid)" />
      <XAxis {...AXIS} dataKey="date" minTickGap={28} tickMargin={8} />
      <Tooltip
        isAnimationActive={false}
        offset={16}
        filterNull={false}
        cursor={{ className: 'vyr-chart-cursor' }}
        content={<DayReadout rows={rows} series={series} />}
      />
    </>
  )
}

/** The library adds the day as `label`. Its own list of values would leave out the missing ones. */
function DayReadout({ rows, series, label }: DayGridProps & { label?: string }) {
  const row = rows.find(({ date }) => date === label)
  if (!row) return null
  const entries = series.map((one) => ({ ...one, value: valueText(row, one) }))
  return <Readout title={row.date} entries={entries} />
}
