import { isRecord } from '#bridge/shapes.ts'
import { callScript, publishingReceiptReadScript } from '../commands/command-scripts.ts'
import type { ControlledWindow } from '../host/controlled-window.ts'
import replaceNotice from '../page/complete-notice.page.ts?page'

/** The little that the host still does in a window that the user has. None of it ever fails. */

const LIMIT_MS = 1500

export function retainedUrl(controlled: ControlledWindow): string | undefined {
  return controlled.isRetained && !controlled.isGone ? controlled.address : undefined
}

/** With the host's own function: a pack runs nowhere once the user has the window. */
export async function readRetainedPage(
  controlled: ControlledWindow,
  input: object,
): Promise<Record<string, unknown> | undefined> {
  if (!controlled.isRetained || controlled.isLoading || !controlled.isOnCommandHost)
    return undefined
  const document = controlled.document()
  const read = { input, href: document.href, deadline: Date.now() + LIMIT_MS }
  const script = publishingReceiptReadScript(controlled.definition.commandFunction, read)
  const answer = await controlled.tryScript(script, LIMIT_MS)
  return document.isCurrent() && isRecord(answer) ? answer : undefined
}

export async function completeNotice(
  controlled: ControlledWindow,
  title: string,
  text: string,
): Promise<void> {
  if (!controlled.isRetained || controlled.isGone) return
  controlled.window.setTitle(`${controlled.definition.name} · ${title}`)
  await controlled.tryScript(callScript(replaceNotice, text), LIMIT_MS, { inPageWorld: true })
}
