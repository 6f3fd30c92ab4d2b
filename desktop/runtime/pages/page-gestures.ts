import type * as Electron from 'electron'
import type { ProtocolSession } from '../chromium/browser.ts'

const WORLD = 'vyr-gestures'
const BINDING = 'vyrGesture'

/** Runs in every document, out of sight of the page and before its own listeners. */
const WATCHER = `for (const type of ['mouseDown', 'mouseUp', 'keyDown', 'keyUp']) {
  addEventListener(type.toLowerCase(), (event) => {
    if (!event.isTrusted) return
    const { key, code, shiftKey, ctrlKey, altKey, metaKey, repeat } = event
    const held = { shift: shiftKey, control: ctrlKey, alt: altKey, meta: metaKey, isautorepeat: repeat }
    const modifiers = Object.keys(held).filter((name) => held[name])
    ${BINDING}(JSON.stringify({ type: type === 'keyDown' ? 'rawKeyDown' : type, key, code, modifiers }))
  }, true)
}`

/** The browser tells nobody what a person clicks and types, so the page itself is watched. */
export async function followGestures(
  page: ProtocolSession,
  heard: (input: Electron.InputEvent) => void,
): Promise<void> {
  page.on('Runtime.bindingCalled', ({ name, payload }) => {
    if (name === BINDING) heard(JSON.parse(payload) as Electron.InputEvent)
  })
  await Promise.all([
    page.send('Runtime.addBinding', { name: BINDING, executionContextName: WORLD }),
    page.send('Page.addScriptToEvaluateOnNewDocument', { source: WATCHER, worldName: WORLD }),
  ])
}
