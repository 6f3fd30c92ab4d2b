import type { Protocol } from 'devtools-protocol'
import type { ProtocolSession } from '../chromium/browser.ts'
import { settings } from '../settings.ts'

const BINDING = 'vyrWindowFeatures'

/**
 * Follows the calls of `window.open`, and answers the function that tells what the last one has asked for,
 * once. The browser itself tells only those wishes that it knows; Electron heeds others too.
 */
export function followOpenings(page: ProtocolSession): {
  prepared: Promise<unknown>
  takeFeatures: () => string | undefined
} {
  let features: string | undefined
  page.on('Runtime.bindingCalled', ({ name, payload }: Protocol.Runtime.BindingCalledEvent) => {
    if (name === BINDING) features = payload
  })
  const takeFeatures = (): string | undefined => {
    const taken = features
    features = undefined
    return taken
  }
  // Windows that can be seen may show real sites, which look whether `open` is the browser's own.
  if (settings.headed) return { prepared: Promise.resolve(), takeFeatures }
  const source = `(${String(tellFeatures)})(${JSON.stringify(BINDING)})`
  return {
    prepared: Promise.all([
      page.send('Runtime.addBinding', { name: BINDING }),
      page.send('Page.addScriptToEvaluateOnNewDocument', { source }),
    ]),
    takeFeatures,
  }
}

/** Runs inside pages as text, before any script of theirs. */
function tellFeatures(binding: string): void {
  const page = globalThis as unknown as Record<string, unknown>
  const tell = page[binding] as (features: string) => void
  delete page[binding]
  page.open = new Proxy(page.open as (...wishes: unknown[]) => unknown, {
    apply(open, self, wishes: unknown[]) {
      if (wishes[2] !== undefined) tell(String(wishes[2]))
      return Reflect.apply<unknown, unknown[], unknown>(open, self, wishes)
    },
  })
}
