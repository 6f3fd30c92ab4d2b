import { Pie, PieChart, Tooltip, type TooltipContentProps } from 'recharts'
import { CANVAS } from './drawing-parts.tsx'
import { Readout } from './Readout.tsx'

interface Slice {
  name: string
  value: number
  color: string
}

export default function RingDrawing({ slices }: { slices: readonly Slice[] }) {
  return (
    <PieChart {...CANVAS}>
      <Pie
        data={slices.map((slice) => ({ ...slice, fill: slice.color }))}
        dataKey="value"
        innerRadius="68%"
        outerRadius="100%"
        startAngle={90}
        endAngle={-270}
        stroke="var(--card)"
        strokeWidth={2}
        rootTabIndex={-1}
        isAnimationActive={false}
      />
      <Tooltip
        isAnimationActive={false}
        allowEscapeViewBox={{ x: true, y: true }}
        wrapperStyle={{ zIndex: 1 }}
        content={SliceReadout}
      />
    </PieChart>
  )
}

function SliceReadout({ payload }: TooltipContentProps) {
  const slice = payload[0]?.payload as Slice | undefined
  if (!slice) return null
  const { name, color, value } = slice
  return (
    <Readout title={name} entries={[{ name: '占比', color, mark: 'block', value: `${value}%` }]} />
  )
}
