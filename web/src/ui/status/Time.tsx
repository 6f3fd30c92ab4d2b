import { formatBeijingTime, formatRecentBeijingTime } from '../../domain/time/beijing-time.ts'

/** A time in Beijing as lists show it, "今天 09:12", with the full time as its tooltip. */
export function Time({ value }: { value: string | null | undefined }) {
  const full = formatBeijingTime(value, 'seconds')
  if (!value || !full) return '—'
  return (
    <time className="num" dateTime={value} title={full}>
      {formatRecentBeijingTime(value)}
    </time>
  )
}
