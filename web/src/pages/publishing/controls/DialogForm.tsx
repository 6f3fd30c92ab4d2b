import type { ReactNode } from 'react'

/** Makes a form of a dialog's content, and leaves its layout to the dialog. */
export function DialogForm({
  onSubmit,
  children,
}: {
  onSubmit: () => unknown
  children: ReactNode
}) {
  return (
    <form
      className="contents"
      onSubmit={(event) => {
        event.preventDefault()
        onSubmit()
      }}
    >
      {children}
    </form>
  )
}
