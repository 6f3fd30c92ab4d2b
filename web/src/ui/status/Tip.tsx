import { cloneElement, useId, useRef, type ReactElement } from 'react'

interface TipProps {
  /** One fact that also stands elsewhere. */
  text: string
  children: ReactElement<{ 'aria-describedby'?: string }>
}

/** Adds a fact to an element, shown while the pointer or the focus is on it. */
export function Tip({ text, children }: TipProps) {
  const id = useId()
  const tip = useRef<HTMLSpanElement>(null)
  const show = (event: { currentTarget: HTMLElement }) =>
    tip.current?.showPopover({ source: event.currentTarget })
  const hide = () => tip.current?.hidePopover()
  return (
    <span
      className="inline-flex max-w-full"
      onPointerEnter={show}
      onPointerLeave={hide}
      onFocus={show}
      onBlur={hide}
    >
      {cloneElement(children, { 'aria-describedby': id })}
      <span ref={tip} id={id} className="vyr-tip" role="tooltip" popover="hint">
        {text}
      </span>
    </span>
  )
}
