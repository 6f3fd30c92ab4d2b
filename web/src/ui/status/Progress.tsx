interface ProgressProps {
  /** Names the bar, and stands before it unless `text` does. */
  label: string
  value: number
  max?: number
  /** In place of the label and the percentage: "已完成 3 / 8". */
  text?: string
}

/** Work whose extent is known, or a share of a whole. Work of unknown length turns a `Ring`. */
export function Progress({ label, value, max = 100, text }: ProgressProps) {
  const share = max > 0 && value > 0 ? Math.min(value / max, 1) : 0
  return (
    <div className="vyr-progress-line">
      <span>{text ?? `${label} ${Math.round(share * 100)}%`}</span>
      <progress className="vyr-progress" aria-label={label} value={share} />
    </div>
  )
}
