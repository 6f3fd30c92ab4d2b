import type { ComponentProps, KeyboardEvent, ReactNode } from 'react'

/** The views of one page. The arrow keys change the view, as a click does. */
export function Tabs({ label, children }: { label: string; children: ReactNode }) {
  return (
    <div className="vyr-tabs" role="tablist" aria-label={label}>
      {children}
    </div>
  )
}

interface TabProps extends ComponentProps<'button'> {
  selected: boolean
  /** How many entries the view holds. Null until that is known, which keeps the next tabs from sliding. */
  count?: number | null
}

export function Tab({ selected, count, children, ...props }: TabProps) {
  return (
    <button
      type="button"
      role="tab"
      aria-selected={selected}
      tabIndex={selected ? 0 : -1}
      onKeyDown={moveByKey}
      {...props}
    >
      {children}
      {count !== undefined && (
        <small className={count === null ? 'invisible' : undefined}>{count ?? 0}</small>
      )}
    </button>
  )
}

function moveByKey(event: KeyboardEvent<HTMLElement>): void {
  const list = event.currentTarget.closest('[role="tablist"]')
  const tabs = [...(list?.querySelectorAll<HTMLElement>('[role="tab"]:enabled') ?? [])]
  const current = tabs.indexOf(event.currentTarget)
  const target = {
    ArrowLeft: tabs.at(current - 1),
    ArrowRight: tabs[(current + 1) % tabs.length],
    Home: tabs[0],
    End: tabs.at(-1),
  }[event.key]
  if (!target) return
  event.preventDefault()
  target.focus()
  target.click()
}
