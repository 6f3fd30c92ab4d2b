import { useId } from 'react'
import { Bar, BarChart, YAxis } from 'recharts'
import type { ChartRow, DrawnSeries } from '../chart-series.ts'
import { AXIS, CANVAS, DayGrid } from './drawing-parts.tsx'

interface BarDrawingProps {
  rows: readonly ChartRow[]
  series: readonly DrawnSeries[]
}

export default function BarDrawing({ rows, series }: BarDrawingProps) {
  const id = useId()
  return (
    <BarChart {...CANVAS} data={rows} barGap={2} margin={{ top: 10, right: 0, bottom: 0, left: 0 }}>
      <defs>
        {series.map(({ key, color }) => (
          <pattern
            key={key}
            id={id + key}
            width={5}
            height={5}
            patternUnits="userSpaceOnUse"
            patternTransform="rotate(45)"
          >
            <rect width={3.5} height={5} fill={color} />
          </pattern>
        ))}
      </defs>
      <DayGrid rows={rows} series={series} />
      <YAxis {...AXIS} width="auto" allowDecimals={false} />
      {series.map(({ key, color, mark }) => (
        <Bar
          key={key}
          dataKey={key}
          fill={mark === 'hatched' ? `url(#${id + key})` : color}
          radius={[3, 3, 0, 0]}
          maxBarSize={18}
          isAnimationActive={false}
        />
      ))}
    </BarChart>
  )
}
