import { useRef } from 'react'
import { classNames } from '../class-names.ts'
import { useWrittenText } from '../hooks/use-written-text.ts'
import { Icon } from '../Icon.tsx'

interface SearchBoxProps {
  value: string
  onChange: (text: string) => void
  placeholder?: string
  ariaLabel?: string
  disabled?: boolean
  compact?: boolean
  className?: string
  maxLength?: number
}

/** The search field above a list. The list follows every change, so Enter submits nothing. */
export function SearchBox({
  value,
  onChange,
  placeholder,
  ariaLabel = placeholder,
  disabled = false,
  compact = false,
  className,
  maxLength = 120,
}: SearchBoxProps) {
  const field = useRef<HTMLInputElement>(null)
  const written = useWrittenText(value, onChange)
  return (
    <label className={classNames('vyr-search-box', compact && 'is-compact', className)}>
      <Icon name="search" />
      <input
        ref={field}
        type="search"
        {...written}
        placeholder={placeholder}
        aria-label={ariaLabel}
        disabled={disabled}
        maxLength={maxLength}
        onKeyDown={(event) => {
          if (event.key === 'Enter') event.preventDefault()
        }}
      />
      {value !== '' && !disabled && (
        <button
          type="button"
          className="vyr-search-clear"
          aria-label="清空搜索"
          title="清空搜索"
          onClick={() => {
            onChange('')
            field.current?.focus()
          }}
        >
          <Icon name="x" size={14} />
        </button>
      )}
    </label>
  )
}
