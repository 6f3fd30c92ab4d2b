import type { IpcMainInvokeEvent } from 'electron'
import { isRendererNavigation } from './console-address.ts'

/** Who may call the host: the console's own pages in the main windows. */
export interface SenderRule {
  /** The page contents of the open main windows. */
  allowedSenders: ReadonlySet<number>
  devUrl: string | undefined
}

/** True for the top frame of a main window while it shows a page of the console. */
export function isTrustedSender(
  event: Pick<IpcMainInvokeEvent, 'sender' | 'senderFrame'>,
  { allowedSenders, devUrl }: SenderRule,
): boolean {
  const { sender, senderFrame } = event
  return (
    allowedSenders.has(sender.id) &&
    // The frame is gone when the page navigated since it called.
    senderFrame !== null &&
    senderFrame === sender.mainFrame &&
    isRendererNavigation(senderFrame.url, devUrl)
  )
}
