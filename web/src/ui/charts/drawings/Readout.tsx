import type { ComponentProps } from 'react'
import { ChartLegend } from '../ChartLegend.tsx'

interface ReadoutProps extends Pick<ComponentProps<typeof ChartLegend>, 'entries'> {
  title: string
}

/** The values under the pointer. */
export function Readout({ title, entries }: ReadoutProps) {
  return (
    <div className="vyr-readout">
      <p>{title}</p>
      <ChartLegend stacked entries={entries} />
    </div>
  )
}
