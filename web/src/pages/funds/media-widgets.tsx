import type { CSSProperties, ReactNode } from 'react'
import { formatAmount } from '../../contracts/funds/money.ts'
import { safeMediaLink } from '../../contracts/official-media/fields.ts'
import { MEDIA_CATEGORIES, type MediaCategory } from '../../contracts/official-media/labels.ts'
import { Button } from '../../ui/controls/Button.tsx'
import { ModalDialog, type ModalDialogProps } from '../../ui/dialogs/ModalDialog.tsx'
import { Icon } from '../../ui/Icon.tsx'
import { InlineMessage } from '../../ui/status/InlineMessage.tsx'

/** The small things that all pages of this folder show alike. */

export const LOAD_FAILURE = '加载失败，请重试'

export function yuan(amount: string | number): string {
  return `¥${formatAmount(amount)}`
}

/** As a style: everything inside takes the category's colour for its accent. */
export function categoryAccent(
  category: MediaCategory,
): CSSProperties & Record<`--${string}`, string> {
  const { tone } = MEDIA_CATEGORIES[category]
  // Cyan is the console's own accent.
  if (tone === 'cyan') return {}
  const color = `var(--${tone})`
  return {
    '--accent': color,
    '--accent-soft': `var(--${tone}-soft)`,
    '--accent-line': `var(--${tone}-line)`,
    '--primary': color,
    '--primary-hover': `color-mix(in srgb, ${color} 88%, var(--text))`,
    '--primary-press': `color-mix(in srgb, ${color} 88%, black)`,
  }
}

export function MediaDialog(props: ModalDialogProps) {
  return <ModalDialog width={680} closeLabel={`关闭${props.title}`} closeOnBackdrop {...props} />
}

/** A failed read beside things that stay on screen. */
export function ErrorNotice({ message, onRetry }: { message: string; onRetry: () => void }) {
  if (!message) return null
  return (
    <div className="vyr-actions">
      <InlineMessage text={message} ok={false} />
      <Button small icon="refresh-cw" onClick={onRetry}>
        重新加载
      </Button>
    </div>
  )
}

interface MediaLinkProps {
  /** As the service or the supplier gave it. */
  address: string
  /** Stands in place of an address that is missing or unsafe. */
  fallback?: ReactNode
  children: ReactNode
}

export function MediaLink({ address, fallback, children }: MediaLinkProps) {
  const href = safeMediaLink(address)
  if (!href) return fallback
  return (
    <a href={href} target="_blank" rel="noreferrer">
      {children} <Icon name="external-link" size={14} />
    </a>
  )
}
