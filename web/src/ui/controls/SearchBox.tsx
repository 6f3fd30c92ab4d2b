import { useRef, useState } from 'react'
import { classNames } from '../class-names.ts'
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

/**
 * The search field above a list. The list follows every change, so Enter submits nothing. Syllables that
 * an input method still turns into characters are no change: they would empty the list.
 */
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
  const [composed, setComposed] = useState<string>()
  return (
    <label className={classNames('vyr-search-box', compact && 'is-compact', className)}>
      <Icon name="search" />
      <input
        ref={field}
        type="search"
        value={composed ?? value}
        placeholder={placeholder}
        aria-label={ariaLabel}
        disabled={disabled}
        maxLength={maxLength}
        onChange={({ target, nativeEvent }) => {
          const isComposing = nativeEvent instanceof InputEvent && nativeEvent.isComposing
          if (isComposing) setComposed(target.value)
          else onChange(target.value)
        }}
        onCompositionEnd={({ currentTarget }) => {
          setComposed(undefined)
          if (currentTarget.value !== value) onChange(currentTarget.value)
        }}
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
