import { useId } from 'react'
import { Area, AreaChart, YAxis, type DotItemDotProps } from 'recharts'
import type { ChartRow, DrawnSeries } from '../chart-series.ts'
import { AXIS, CANVAS, DayGrid } from './drawing-parts.tsx'

const MAX_MARKED_POINTS = 12

interface TrendDrawingProps {
  rows: readonly ChartRow[]
  share: DrawnSeries
  count: DrawnSeries
}

export default function TrendDrawing({ rows, share, count }: TrendDrawingProps) {
  const fadeId = useId()
  return (
    <AreaChart {...CANVAS} data={rows} margin={{ top: 10, right: 0, bottom: 0, left: 0 }}>
      <defs>
        <linearGradient id={fadeId} x1="0" y1="0" x2="0" y2="1">
          <stop offset="0" stopColor={share.color} stopOpacity={0.26} />
          <stop offset="1" stopColor={share.color} stopOpacity={0} />
        </linearGradient>
      </defs>
      <DayGrid rows={rows} series={[share, count]} />
      <YAxis {...AXIS} width={46} domain={[0, 100]} unit="%" />
      <YAxis {...AXIS} yAxisId="count" orientation="right" width="auto" allowDecimals={false} />
      <Area {...lineOf(rows, share)} fill={`url(#${fadeId})`} fillOpacity={1} />
      <Area {...lineOf(rows, count)} yAxisId="count" fill="none" strokeDasharray="5 5" />
    </AreaChart>
  )
}

function lineOf(rows: readonly ChartRow[], { key, color }: DrawnSeries) {
  const hasValue = rows.map((row) => typeof Reflect.get(row, key) === 'number')
  const isShort = hasValue.filter(Boolean).length <= MAX_MARKED_POINTS
  // A day between two gaps has no line, and would not be seen without its point.
  const isMarked = (day: number) =>
    hasValue[day] && (isShort || (!hasValue[day - 1] && !hasValue[day + 1]))
  const point = { fill: 'var(--card)', stroke: color, strokeWidth: 2 }
  return {
    dataKey: key,
    stroke: color,
    strokeWidth: 2,
    isAnimationActive: false,
    activeDot: { ...point, r: 4.5 },
    dot: ({ cx, cy, index }: DotItemDotProps) =>
      isMarked(index) && <circle {...point} className="vyr-chart-point" cx={cx} cy={cy} r={3} />,
  }
}
