/** One line or one kind of bar: which member of the rows it shows, and under what name. */
export interface Series<Row> {
  key: keyof Row & string
  name: string
  /** Follows each of its numbers: "%". */
  unit?: string
  /** What the read-out says on a day without a value, where "—" won't do. */
  missing?: string
}

/** A series with the look that its chart has given it. */
export interface DrawnSeries {
  key: string
  name: string
  unit?: string
  missing?: string
  color: string
  /** The second sign, for whoever can't tell the colours apart. */
  mark: 'line' | 'dashes' | 'block' | 'hatched'
}

/** Charts run along days. A day without a value of a series leaves a gap in it. */
export interface ChartRow {
  date: string
}

export function chartColor(index: number): string {
  return `var(--chart-${(index % 5) + 1})`
}

export function valueText(row: object, { key, unit = '', missing = '—' }: DrawnSeries): string {
  const value: unknown = Reflect.get(row, key)
  return typeof value === 'number' ? `${value.toLocaleString('zh-CN')}${unit}` : missing
}
