import type { KeyboardEvent } from 'react'

/** Enter in a field or a check box would submit the editor around it, which may be a paid generation. */
export function holdEnter({ key, target, nativeEvent }: KeyboardEvent): void {
  const wouldSubmit = key === 'Enter' && target instanceof HTMLInputElement
  if (wouldSubmit && !nativeEvent.isComposing) nativeEvent.preventDefault()
}
