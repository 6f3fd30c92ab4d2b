import { randomUUID } from 'node:crypto'
import { setTimeout } from 'node:timers/promises'
import type { Browser } from './browser.ts'

const POLL_MS = 25
const LIMIT_MS = 10_000

/**
 * Opens a window without tabs and address bar, and answers its target; nothing when the browser
 * makes none. The protocol has no command for that, and only the default context has such windows.
 */
export async function openAppWindow(browser: Browser): Promise<string | undefined> {
  const mark = randomUUID()
  browser.startAgain([`--app=data:text/html,<title>%C2%A0</title><!--${mark}-->`])
  for (let waited = 0; waited < LIMIT_MS; waited += POLL_MS) {
    const { targetInfos } = await browser.root.send('Target.getTargets')
    const target = targetInfos.find(({ url }) => url.includes(mark))
    if (target) return target.targetId
    await setTimeout(POLL_MS)
  }
  return undefined
}
