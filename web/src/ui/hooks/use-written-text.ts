import { useState, type ChangeEvent, type CompositionEvent } from 'react'

type TextBox = HTMLInputElement | HTMLTextAreaElement

/**
 * For a text field whose every change has an effect, such as a list that follows it or a cut at its limit.
 * Syllables that an input method still turns into characters are no change: they stay in the field.
 */
export function useWrittenText(value: string, onText: (text: string) => void) {
  const [composed, setComposed] = useState<string>()
  return {
    value: composed ?? value,
    onChange: ({ target, nativeEvent }: ChangeEvent<TextBox>) => {
      const isComposing = nativeEvent instanceof InputEvent && nativeEvent.isComposing
      if (isComposing) setComposed(target.value)
      else onText(target.value)
    },
    onCompositionEnd: ({ currentTarget }: CompositionEvent<TextBox>) => {
      setComposed(undefined)
      if (currentTarget.value !== value) onText(currentTarget.value)
    },
  }
}
