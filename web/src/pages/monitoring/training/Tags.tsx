import type { ReactNode } from 'react'

interface TagsProps {
  label?: ReactNode
  texts: readonly string[]
  /** Classes for the ground and the text of each. */
  colors?: string
}

/** Conditions side by side. They are sentences, so unlike chips they wrap. Nothing without any. */
export function Tags({ label, texts, colors = 'soft bg-press' }: TagsProps) {
  if (texts.length === 0) return null
  return (
    <div className="vyr-actions cap gap-1.5">
      {label && <span className="muted">{label}</span>}
      {texts.map((text, index) => (
        <span key={index} className={`rounded-md px-2 py-0.5 wrap-anywhere ${colors}`}>
          {text}
        </span>
      ))}
    </div>
  )
}
