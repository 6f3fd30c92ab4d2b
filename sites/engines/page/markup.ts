import { escapeHtml } from '../../kit/escape-html.ts'
import type { Line, Source, TurnView } from '../chat-contract.ts'
import { AMID_TEXT } from './clutter.ts'

export const COPY_BUTTON = '<button class="quiet" aria-label="复制">复制</button>'

/** The same turn with every text fit to stand in markup. */
export function escaped(turn: TurnView): TurnView {
  const escape = (_key: string, value: unknown) =>
    typeof value === 'string' ? escapeHtml(value) : value
  return JSON.parse(JSON.stringify(turn), escape) as TurnView
}

export function when(condition: unknown, markup: string): string {
  return condition ? markup : ''
}

export function each(sources: Source[], item: (source: Source, index: number) => string): string {
  return sources.map(item).join('')
}

/** Neighbouring items make one list. */
export function answerMarkup(lines: Line[]): string {
  const markup = ({ brand, id, text, source }: Line) => {
    if (brand) return `<ol><li><strong>${brand}</strong>：${text}</li></ol>`
    if (id) return `<h3 id="${id}">${text}</h3>`
    return `<p>${text}${source ? `<a href="${source.url}" target="_blank">${source.title}</a>` : ''}</p>`
  }
  return lines.map(markup).join('').replaceAll('</ol><ol>', '') + when(lines.length, AMID_TEXT)
}

/** For an attribute that holds JSON. The texts in it have been escaped before. */
export function jsonAttribute(value: object): string {
  return JSON.stringify(value).replaceAll('"', '&quot;')
}

/** The picture of an account. */
export function portrait(): string {
  const picture = `<svg xmlns='http://www.w3.org/2000/svg' viewBox='0 0 28 28' fill='#fff'>
    <rect width='28' height='28' fill='#9db4d6'/><circle cx='14' cy='11' r='5'/><circle cx='14' cy='28' r='10'/>
  </svg>`
  return `<img class="portrait" alt="" src="data:image/svg+xml,${encodeURIComponent(picture)}">`
}
