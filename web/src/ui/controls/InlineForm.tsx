import type { ComponentProps, KeyboardEvent } from 'react'

interface InlineFormProps extends Omit<ComponentProps<'form'>, 'onSubmit' | 'onKeyDown'> {
  onSubmit: () => void
  onCancel: () => void
  /** Its write is on the way: it is neither sent again nor left. */
  busy?: boolean
}

/**
 * A form that opens in a row or a card. Enter sends it, Escape leaves it, and the focus then goes back
 * to what opened it. Give its first field `ref={focusOnMount}`.
 */
export function InlineForm({ onSubmit, onCancel, busy = false, ...props }: InlineFormProps) {
  const cancelOnEscape = (event: KeyboardEvent<HTMLFormElement>) => {
    // While Chinese is being typed, Escape only drops the syllables.
    if (event.key !== 'Escape' || event.nativeEvent.isComposing) return
    // Keys of a dialog that the form has opened also arrive here.
    if (!event.currentTarget.contains(event.target as Node)) return
    // A dialog around the form stays open.
    event.preventDefault()
    event.stopPropagation()
    if (!busy) onCancel()
  }

  return (
    // oxlint-disable-next-line jsx-a11y/no-noninteractive-element-interactions -- hears its fields
    <form
      data-focus-layer
      onKeyDown={cancelOnEscape}
      onSubmit={(event) => {
        event.preventDefault()
        if (!busy && event.target === event.currentTarget) onSubmit()
      }}
      {...props}
    />
  )
}
