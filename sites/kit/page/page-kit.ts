import { part } from './widgets.ts'

/** What the site's server gave the page as `data`. */
export function pageData(): unknown {
  return JSON.parse(document.getElementById('page-data')?.textContent ?? 'null')
}

/** The element that the page's own markup is known to have. */
// oxlint-disable-next-line no-unnecessary-type-parameters
export function element<Kind extends Element = HTMLElement>(selector: string): Kind {
  return part<Kind>(document, selector)
}

/** Real editors appear a while after their page has loaded. */
export function renderLate(render: () => void, delayMs = 300): void {
  setTimeout(render, delayMs)
}

/** Listens only to what comes from a person's hands, as far as a page can tell. */
export function onTrusted<Type extends keyof HTMLElementEventMap>(
  target: HTMLElement,
  type: Type,
  listener: (event: HTMLElementEventMap[Type]) => unknown,
): void {
  target.addEventListener(type, (event) => {
    if (event.isTrusted) listener(event)
  })
}

/** Tells the site's model of every click on this button, whatever the page makes of it. */
export function countPublishClicks(button: HTMLElement): void {
  button.addEventListener('click', () => navigator.sendBeacon('/witness/publish-click'), true)
}

/** Sends a form as it is and anything else as JSON. Fails unless the site has taken it. */
export async function post(path: string, content: unknown): Promise<unknown> {
  const body = content instanceof FormData ? content : JSON.stringify(content)
  const reply = await fetch(path, { method: 'POST', body, credentials: 'include' })
  if (!reply.ok) throw new Error(`${path} answered ${reply.status}`)
  return reply.json()
}
