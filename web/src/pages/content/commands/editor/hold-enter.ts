import type { KeyboardEvent } from 'react'

/** Enter in a field or a check box would submit the editor around it, which may be a paid generation. */
export function holdEnter({ key, target, nativeEvent }: KeyboardEvent): void {
  const wouldSubmit = key === 'Enter' && target instanceof HTMLInputElement
  if (wouldSubmit && !nativeEvent.isComposing) nativeEvent.preventDefault()
}

/** For a form that its text fields may submit: who presses Enter on a check box means to tick it. */
export function holdEnterOnBoxes(event: KeyboardEvent): void {
  if (event.target instanceof HTMLInputElement && event.target.type === 'checkbox') holdEnter(event)
}
