import { Fragment, type ComponentProps, type Key, type ReactNode } from 'react'
import { classNames } from '../class-names.ts'

export interface Column<Row> {
  /** Names the column, also beside its cells when rows turn into cards on a narrow screen. */
  title: string
  /** In place of the title in the head: a sort button, or the box that selects the page. */
  head?: ReactNode
  render: (row: Row) => ReactNode
  /** Numbers and actions stand at the right. */
  end?: boolean
  /** Text of any length: it wraps, while other columns keep to one line. */
  long?: boolean
  width?: number
}

interface DataTableProps<Row> {
  label: string
  columns: readonly Column<Row>[]
  rows: readonly Row[]
  rowKey: (row: Row) => Key
  /** Markers and classes of a row: `is-selected`, `is-attention`. */
  rowProps?: (row: Row) => ComponentProps<'tr'> & Record<`data-${string}`, unknown>
  /** What a row has opened below itself, over the whole width. */
  below?: (row: Row) => ReactNode
}

/** Rows with one fact per column. Where it is too narrow the table scrolls inside its card. */
export function DataTable<Row>({
  label,
  columns,
  rows,
  rowKey,
  rowProps,
  below,
}: DataTableProps<Row>) {
  return (
    <div className="vyr-scroll">
      <table className="vyr-table" aria-label={label}>
        <thead>
          <tr>
            {columns.map(({ title, head, end, width }) => (
              <th key={title} scope="col" className={end ? 'is-end' : undefined} style={{ width }}>
                {head ?? title}
              </th>
            ))}
          </tr>
        </thead>
        <tbody>
          {rows.map((row) => {
            const strip = below?.(row)
            return (
              <Fragment key={rowKey(row)}>
                <tr {...rowProps?.(row)}>
                  {columns.map(({ title, render, end, long }) => (
                    <td
                      key={title}
                      data-label={title}
                      className={classNames(end && 'is-end', long && 'is-long')}
                    >
                      {render(row)}
                    </td>
                  ))}
                </tr>
                {strip && (
                  <tr>
                    <td colSpan={columns.length}>{strip}</td>
                  </tr>
                )}
              </Fragment>
            )
          })}
        </tbody>
      </table>
    </div>
  )
}
