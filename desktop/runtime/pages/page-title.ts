import type { ProtocolSession } from '../chromium/browser.ts'

const WORLD = 'vyr-title'
const BINDING = 'vyrTitle'

/** Runs in every document, out of sight of the page. */
const WATCHER = `if (window === top) {
  let told
  const tell = () => {
    if (document.title !== told) ${BINDING}((told = document.title))
  }
  // Of the window: a popup's stays the same when its first document comes.
  addEventListener('DOMContentLoaded', () => {
    tell()
    const changes = { childList: true, characterData: true, subtree: true }
    if (document.head) new MutationObserver(tell).observe(document.head, changes)
  })
}`

/** The browser tells a page's title late or never, so the page's own head is watched. */
export async function followTitle(
  page: ProtocolSession,
  heard: (title: string) => void,
): Promise<void> {
  page.on('Runtime.bindingCalled', ({ name, payload }) => {
    if (name === BINDING) heard(payload)
  })
  await Promise.all([
    // Before the binding, which would otherwise miss the world of a popup's first document.
    page.send('Runtime.enable'),
    page.send('Runtime.addBinding', { name: BINDING, executionContextName: WORLD }),
    page.send('Page.addScriptToEvaluateOnNewDocument', { source: WATCHER, worldName: WORLD }),
  ])
}
