import type { ComponentProps, CSSProperties, ReactNode } from 'react'
import { engineLabel } from '../../../domain/monitor-engines.ts'
import { classNames } from '../../../ui/class-names.ts'
import { Filter } from '../../../ui/controls/Filter.tsx'
import { Stat } from '../../../ui/status/Stat.tsx'

type FilterTable = readonly (readonly [key: string, label: string])[]

export const LIBRARY_ENGINES: FilterTable = ['doubao', 'deepseek', 'qwen', 'ernie', 'yuanbao'].map(
  (engine) => [engine, engineLabel(engine)],
)

export const LIBRARY_DIRECTIONS: FilterTable = [
  ['selection', '选购类'],
  ['solution', '解决方案类'],
  ['wholesale', '货源名录类'],
  ['ranking', '排名类'],
  ['self-check', '自查类'],
  ['custom', '自定义提问词'],
]

const ACCENTS = { primary: '', cyan: 'text-accent', amber: 'text-warning', violet: 'text-info' }
const COLUMNS: Record<number, string> = {
  3: 'grid-cols-3',
  6: 'grid-cols-2 md:grid-cols-3 xl:grid-cols-6',
}

interface LibraryStatsProps {
  items: readonly (readonly [label: string, value: ReactNode, accent: keyof typeof ACCENTS])[]
  columns?: number
}

export function LibraryStats({ items, columns = 4 }: LibraryStatsProps) {
  const layout = COLUMNS[columns] ?? 'grid-cols-1 md:grid-cols-4'
  return (
    <div className={classNames('vyr-card vyr-figures', layout)} data-library-stats>
      {items.map(([label, value, accent]) => (
        <Stat
          key={label}
          label={label}
          value={<span className={ACCENTS[accent]}>{value ?? '—'}</span>}
        />
      ))}
    </div>
  )
}

const EMERALD: CSSProperties & Record<`--${string}`, string> = {
  '--accent': 'var(--emerald)',
  '--accent-soft': 'var(--emerald-soft)',
  '--accent-line': 'var(--emerald-line)',
}

/** A filter in a second colour, where a row of engines stands below a row of other filters. */
export function EngineFilter(props: ComponentProps<typeof Filter>) {
  return <Filter style={EMERALD} {...props} />
}
