import { useRef, useState, type KeyboardEvent, type MouseEvent } from 'react'
import { classNames } from '../class-names.ts'
import { closeWhenLeft } from '../focus/close-when-left.ts'
import { focusNeighbour } from '../focus/focus-neighbour.ts'
import { useWrittenText } from '../hooks/use-written-text.ts'
import { Icon } from '../Icon.tsx'

export interface SelectOption {
  value: string
  label: string
}

interface SearchableSelectProps {
  /** Also names the list of options: id + "-options". */
  id: string
  value: string
  /** The text of what is chosen. */
  label: string
  options: readonly SelectOption[]
  placeholder?: string
  /** With it the list can be searched. */
  searchPlaceholder?: string
  /** Offers the search text itself; it is reported with an empty value. */
  allowCustom?: boolean
  /** Accessible name of the list. */
  listLabel?: string
  /** That of the button, where no label points at it. */
  ariaLabel?: string
  width?: number | '100%'
  onChange: (option: SelectOption) => void
}

/** For a choice among many; up to ten options are better served by a native select. */
export function SearchableSelect({
  id,
  value,
  label,
  options,
  placeholder = '',
  searchPlaceholder,
  allowCustom = false,
  listLabel = placeholder,
  ariaLabel,
  width,
  onChange,
}: SearchableSelectProps) {
  const panel = useRef<HTMLDivElement>(null)
  const [open, setOpen] = useState(false)
  const [search, setSearch] = useState('')
  const written = useWrittenText(search, setSearch)

  const wanted = search.trim().toLocaleLowerCase()
  const matching = options.filter((option) => option.label.toLocaleLowerCase().includes(wanted))
  const text = search.trim()
  const custom =
    allowCustom && text !== '' && !options.some((option) => option.label === text)
      ? { value: '', label: text }
      : undefined

  const choose = (option: SelectOption) => {
    // Closing first brings the focus back to the button, where a dialog opened by the choice finds it.
    panel.current?.hidePopover()
    onChange(option)
  }

  const handleKey = (event: KeyboardEvent) => {
    // While Chinese is being typed, the arrows and Escape belong to the input method.
    if (!open || !panel.current || event.nativeEvent.isComposing) return
    if (event.key === 'Escape') {
      // The browser would only empty a search box with text. What stands around the list stays open.
      event.preventDefault()
      event.stopPropagation()
      panel.current.hidePopover()
    }
    if (event.key === 'ArrowDown' || event.key === 'ArrowUp') {
      event.preventDefault()
      const shown = panel.current.querySelectorAll<HTMLElement>('[role="option"]')
      focusNeighbour(shown, event.key === 'ArrowDown' ? 1 : -1)
    }
  }

  return (
    <span
      role="presentation"
      className="inline-flex max-w-full"
      onKeyDown={handleKey}
      onBlur={closeWhenLeft}
    >
      <button
        type="button"
        id={id}
        className="vyr-btn-secondary"
        style={{ width }}
        aria-label={ariaLabel}
        aria-haspopup="listbox"
        aria-expanded={open}
        aria-controls={`${id}-options`}
        popoverTarget={`${id}-panel`}
        onKeyDown={(event) => {
          if (open || event.key !== 'ArrowDown') return
          event.preventDefault()
          event.currentTarget.click()
        }}
      >
        <span className={classNames('truncate', !label && 'muted')}>{label || placeholder}</span>
        <Icon name="chevron-down" size={14} className="ml-auto" />
      </button>
      <div
        ref={panel}
        id={`${id}-panel`}
        className="vyr-menu"
        popover="auto"
        onBeforeToggle={(event) => {
          setOpen(event.newState === 'open')
          setSearch('')
        }}
        onToggle={(event) => {
          if (event.newState === 'open') event.currentTarget.querySelector('input')?.focus()
        }}
      >
        {searchPlaceholder !== undefined && (
          <label className="vyr-search-box">
            <Icon name="search" />
            <input
              type="search"
              {...written}
              placeholder={searchPlaceholder}
              aria-label={searchPlaceholder}
              onKeyDown={(event) => {
                if (event.key !== 'Enter' || event.nativeEvent.isComposing) return
                event.preventDefault()
                const first = custom ?? matching[0]
                if (first) choose(first)
              }}
            />
          </label>
        )}
        <div id={`${id}-options`} role="listbox" aria-label={listLabel}>
          {open &&
            matching.map((option) => (
              <button
                key={option.value}
                type="button"
                role="option"
                aria-selected={option.value === value}
                onMouseDown={keepComposing}
                onClick={() => choose(option)}
              >
                <Icon name="check" className={option.value === value ? '' : 'invisible'} />
                {option.label}
              </button>
            ))}
          {custom && (
            <button
              type="button"
              role="option"
              aria-selected={false}
              onMouseDown={keepComposing}
              onClick={() => choose(custom)}
            >
              <Icon name="plus" />
              {`使用“${custom.label}”`}
            </button>
          )}
        </div>
        {matching.length === 0 && !custom && <p className="muted px-2.5 py-1.5">暂无匹配项</p>}
      </div>
    </span>
  )
}

/** A press would end the composition, and the list would change under the mouse. */
const keepComposing = (event: MouseEvent) => event.preventDefault()
