import { dialog } from '../system/dialog.ts'

/**
 * What becomes of a fault that the host doesn't handle itself. As in Electron, an exception is shown and
 * the host runs on. A promise that nobody handles only warns there; here it ends the process, as Node
 * wants it, since that finds faults.
 */
export function watchForFaults(): void {
  process.on('uncaughtException', (error) => {
    if (process.listenerCount('uncaughtException') > 1) return
    const message = `Uncaught Exception:\n${error.stack ?? String(error)}`
    dialog.showErrorBox('A JavaScript error occurred in the main process', message)
  })
  process.on('unhandledRejection', (reason) => {
    if (process.listenerCount('unhandledRejection') > 1) return
    console.error('Nobody handles this rejection:', reason)
    process.exit(1)
  })
}
