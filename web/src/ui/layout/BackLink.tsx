import type { ComponentProps } from 'react'
import { Link } from 'react-router'
import { Icon } from '../Icon.tsx'

/** The way back from a page. It stands above the title, as the header's `topic`. */
export function BackLink({ children, ...props }: ComponentProps<typeof Link>) {
  return (
    <Link className="vyr-back" {...props}>
      <Icon name="chevron-left" size={14} />
      {children}
    </Link>
  )
}

/** The same, for a page that has something to settle before it is left. */
export function BackButton({ children, ...props }: ComponentProps<'button'>) {
  return (
    <button type="button" className="vyr-back" {...props}>
      <Icon name="chevron-left" size={14} />
      {children}
    </button>
  )
}
