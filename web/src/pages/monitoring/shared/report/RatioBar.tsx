import { percentage } from './report-rows.ts'

interface RatioBarProps {
  label: string
  count: number
  total: number
  /** Any CSS colour. */
  color?: string
}

export function RatioBar({ label, count, total, color = 'var(--chart-1)' }: RatioBarProps) {
  const share = percentage(count, total)
  return (
    <div className="dense grid grid-cols-[minmax(3em,auto)_1fr_3em] items-center gap-3">
      <span className="soft">{label}</span>
      <span className="h-2 overflow-hidden rounded-full bg-press [print-color-adjust:exact]">
        <span
          className="block h-full rounded-full"
          style={{ width: `${share}%`, background: color }}
        />
      </span>
      <b className="num text-right">{share}%</b>
    </div>
  )
}
