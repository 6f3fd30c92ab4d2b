import { ipcMain, safeStorage } from 'electron'
import { httpFetch, type HttpFetch } from '../core/http.ts'
import type { DesktopConfiguration } from './app-configuration.ts'
import { registerLoginBridge } from './login-bridge.ts'
import type { WindowLifecycle } from './main-window.ts'
import { registerUnbuiltChannels } from './unbuilt-channels.ts'

export interface NativeServicesOptions {
  configuration: DesktopConfiguration
  /** The page contents of the open main windows. */
  allowedSenders: ReadonlySet<number>
}

/**
 * Builds every service of the host, each with exactly its collaborators, and ends them again. A
 * service that needs another's latest state reads it here at the moment of use, so that it sees what
 * was built after it and nothing after the end.
 */
export class NativeServices implements WindowLifecycle {
  /** Forwards the console's requests to the service; there is none after the end. */
  rendererRequestFetch: HttpFetch | undefined

  private readonly options: NativeServicesOptions
  private login: { dispose(): void } | undefined
  private unbuilt: { dispose(): void } | undefined

  constructor(options: NativeServicesOptions) {
    this.options = options
  }

  /** May be repeated: it always begins by ending what exists. */
  build(): void {
    this.dispose()
    const { allowedSenders, configuration } = this.options
    const { userData, apiBase, devUrl } = configuration
    const rule = { allowedSenders, devUrl }
    this.login = registerLoginBridge({
      ...rule,
      ipc: ipcMain,
      encryption: safeStorage,
      root: userData,
      apiBase,
    })
    this.rendererRequestFetch = httpFetch
    this.unbuilt = registerUnbuiltChannels(ipcMain, rule)
  }

  dispose(): void {
    this.login?.dispose()
    this.login = undefined
    this.unbuilt?.dispose()
    this.unbuilt = undefined
    this.rendererRequestFetch = undefined
  }

  detach(): void {}

  pageLost(): void {}

  preloadFailed(): void {}

  unresponsive(): void {}
}
