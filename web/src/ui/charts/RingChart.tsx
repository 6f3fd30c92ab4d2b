import { lazy, Suspense } from 'react'
import { chartColor } from './chart-series.ts'
import { ChartLegend } from './ChartLegend.tsx'

const RingDrawing = lazy(() => import('./drawings/RingDrawing.tsx'))

interface RingChartProps {
  label: string
  /** Values are percentages. A slice without a colour takes the chart colour of its position. */
  slices: readonly { name: string; value: number; color?: string }[]
}

/** The shares of a whole, with their names and values beside the ring or, in a narrow card, below. */
export function RingChart({ label, slices }: RingChartProps) {
  const drawn = slices.map((slice, index) => ({
    ...slice,
    color: slice.color || chartColor(index),
  }))
  return (
    <figure className="vyr-chart is-ring" aria-label={label}>
      <div className="vyr-chart-drawing" aria-hidden="true">
        <Suspense>
          <RingDrawing slices={drawn} />
        </Suspense>
      </div>
      <ChartLegend
        stacked
        entries={drawn.map(({ name, color, value }) => ({
          name,
          color,
          mark: 'block',
          value: `${value}%`,
        }))}
      />
    </figure>
  )
}
