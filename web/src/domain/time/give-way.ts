/**
 * Lets the page look at keys and clicks in the middle of long work. It waits for a message, since the
 * timers of a window in the background fire once a second at most.
 */
export function giveWay(): Promise<void> {
  return new Promise((resolve) => {
    const { port1, port2 } = new MessageChannel()
    port1.addEventListener('message', () => {
      port1.close()
      resolve()
    })
    port1.start()
    port2.postMessage(null)
  })
}
