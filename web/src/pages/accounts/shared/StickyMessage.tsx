import { classNames } from '../../../ui/class-names.ts'
import { Note } from '../../../ui/status/Note.tsx'

interface StickyMessageProps {
  text: string
  tone: 'neutral' | 'success' | 'danger'
  className?: string
}

/** The outcome of a button that may stand far below: it stays in view while the page scrolls. */
export function StickyMessage({ text, tone, className }: StickyMessageProps) {
  if (!text) return null
  return (
    <Note
      className={classNames('sticky top-11 z-10 shadow-sm', className)}
      tone={tone}
      role={tone === 'danger' ? 'alert' : 'status'}
    >
      {text}
    </Note>
  )
}
