import { channelError, type BridgeReply } from '#bridge/channel.ts'
import type { VyrDesktop } from '#bridge/vyr-desktop.ts'

declare global {
  interface Window {
    vyrDesktop?: VyrDesktop
  }
}

/** The host, when the console runs in its main window. Nothing else reads `window.vyrDesktop`. */
export function desktopBridge(): VyrDesktop | undefined {
  return window.vyrDesktop
}

/** The data of a facet's reply. A refusal is thrown with the host's code and message. */
export async function callFacet<T>(reply: Promise<BridgeReply<T>>): Promise<T> {
  const answer = await reply
  if (!answer.ok) throw channelError(answer)
  return answer.data
}
