import { onTrusted } from '../../kit/page/page-kit.ts'
import { make } from '../../kit/page/widgets.ts'

export interface Composer {
  /** What a person has typed. What a script merely writes into the page isn't part of it. */
  read: () => string
  clear: () => void
}

/** A text area or an editable element of this markup. */
export function plainComposer(place: HTMLElement, markup: string): Composer {
  let typed = ''
  place.append(make(markup))
  onTrusted(place, 'input', ({ target }) => {
    const field = target as HTMLElement
    typed = field instanceof HTMLTextAreaElement ? field.value : field.innerText
  })
  return {
    read: () => typed,
    clear() {
      typed = ''
      const field = place.firstElementChild
      if (field instanceof HTMLTextAreaElement) field.value = ''
      else field?.replaceChildren()
    },
  }
}
