import type { DrawnSeries } from './chart-series.ts'

type LegendEntry = Pick<DrawnSeries, 'name' | 'color' | 'mark'> & { value?: string }

interface ChartLegendProps {
  entries: readonly LegendEntry[]
  /** One below the other, each with its value at the right. */
  stacked?: boolean
}

export function ChartLegend({ entries, stacked = false }: ChartLegendProps) {
  return (
    <ul className={stacked ? 'vyr-legend is-stacked' : 'vyr-legend'}>
      {entries.map(({ name, color, mark, value }, index) => (
        // oxlint-disable-next-line react/no-array-index-key -- names may repeat
        <li key={index}>
          <i className={`is-${mark}`} style={{ color }} />
          <span>{name}</span>
          {value !== undefined && <b>{value}</b>}
        </li>
      ))}
    </ul>
  )
}
