import { cdp } from 'vitest/browser'

const send = (method: string, parameters: object) =>
  (cdp() as { send: (method: string, parameters: object) => Promise<unknown> }).send(
    method,
    parameters,
  )

/** Types syllables, which an input method still turns into characters. */
export function compose(text: string): Promise<unknown> {
  const end = text.length
  return send('Input.imeSetComposition', { text, selectionStart: end, selectionEnd: end })
}

/** Ends what is composed, with these characters in its place. */
export function write(text: string): Promise<unknown> {
  return send('Input.insertText', { text })
}
