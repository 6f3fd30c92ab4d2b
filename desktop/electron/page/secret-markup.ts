/** What every copy of a page must lose before it leaves the computer. */
import { all } from './elements.ts'

export const SECRET_ATTRIBUTE =
  /token|password|secret|cookie|authorization|nonce|ticket|session|^value$|^srcdoc$/iu

/** Their query may sign in as the user. */
export const ADDRESS_ATTRIBUTES = ['src', 'href', 'action', 'poster', 'srcset']

export const BEARER_TOKEN = /Bearer\s+[\w.~+/-]+=*/giu

/** With the contents of templates: selectors pass them by, but the markup holds them. */
export function elementsOf(root: Element): Element[] {
  return [root, ...all(root, '*')].flatMap((element) => {
    const contents = element.matches('template') ? element.content?.children : undefined
    return [element, ...[...(contents ?? [])].flatMap(elementsOf)]
  })
}
