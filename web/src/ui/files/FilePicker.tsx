import { useRef } from 'react'
import { Button, type ButtonProps } from '../controls/Button.tsx'

interface FilePickerProps extends Omit<ButtonProps, 'onClick'> {
  /** What the system's dialog offers. It lets other files through, so check what arrives. */
  accept: string
  multiple?: boolean
  inputId?: string
  /** Accessible name of the hidden field. */
  inputLabel?: string
  /** Gets at least one file. */
  onPick: (files: [File, ...File[]]) => void
}

/** A button that asks for files. The same file can be picked twice in a row. */
export function FilePicker({
  accept,
  multiple,
  inputId,
  inputLabel,
  onPick,
  ...button
}: FilePickerProps) {
  const input = useRef<HTMLInputElement>(null)
  return (
    <>
      <Button icon="upload" {...button} onClick={() => input.current?.click()} />
      <input
        ref={input}
        id={inputId}
        aria-label={inputLabel}
        type="file"
        hidden
        accept={accept}
        multiple={multiple}
        disabled={button.disabled || button.busy}
        onChange={({ currentTarget }) => {
          const [first, ...others] = currentTarget.files ?? []
          currentTarget.value = ''
          if (first) onPick([first, ...others])
        }}
      />
    </>
  )
}
