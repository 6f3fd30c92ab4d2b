import { onTestFinished } from 'vitest'
import { all } from '../../../page/elements.ts'
import type { RuntimeStateInput } from '../observer-contract.ts'
import publishingRuntimeState from './runtime-state.page.ts'

export const TITLE = '净水器 怎么选'
export const NOW = Date.parse('2025-05-25T12:00:30+08:00')

const beijing = (time: string): number => Date.parse(`${time}+08:00`)

/** The answer for the article's own item in a list. */
export const matched = (state: string, time = '2025-05-25T10:20') => ({
  state,
  evidence: 'matching-management-row',
  titleMatched: true,
  submittedAt: beijing(time),
})

/** Shows markup as if it had come from the address. A frame's address stands in `data-url`. */
export async function showPage(address: string, html: string): Promise<void> {
  onTestFinished(() => {
    document.body.replaceWith(document.createElement('body'))
    for (const name of Object.getOwnPropertyNames(document)) {
      if (name === 'URL' || name.startsWith('__vyr')) Reflect.deleteProperty(document, name)
    }
  })
  pretendAddress(document, address)
  document.body.innerHTML = html
  const frames = all<HTMLIFrameElement>(document, 'iframe[srcdoc]').map(async (frame) => {
    await new Promise((resolve) => frame.addEventListener('load', resolve))
    const { url } = frame.dataset
    if (url && frame.contentDocument) pretendAddress(frame.contentDocument, url)
  })
  await Promise.all(frames)
}

/** A frame that shows the markup and loads nothing, whatever its `src` says. */
export function frameOf(attributes: string, html = ''): string {
  const escaped = html.replaceAll('&', '&amp;').replaceAll('"', '&quot;')
  return `<iframe ${attributes} srcdoc="${escaped}"></iframe>`
}

export function ask(platformKey: string, input: RuntimeStateInput = {}): unknown {
  return publishingRuntimeState('runtime-state', { platformKey, title: TITLE, now: NOW, ...input })
}

function pretendAddress(page: Document, address: string): void {
  Object.defineProperty(page, 'URL', { value: address, configurable: true })
}
