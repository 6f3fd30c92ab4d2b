import type * as Electron from 'electron'
import type { desktop, TypedKeys } from '../../desktop/runtime/system/desktop-focus.ts'
import type { Client } from './client.ts'

/** Electron in the client's host, with two things that are no part of it. */
export type Host = typeof Electron & {
  /** How many browser sessions beside the default one it has used. They live until it quits. */
  partitionCount: () => number
  desktop: Omit<typeof desktop, 'turnTo'> & {
    turnTo: (window: Pick<Electron.BrowserWindow, 'id'>) => void
  }
}

/** What else happens on the desktop of a running client. Tests use its windows through `ClientWindow`. */
export class TestDesktop {
  private readonly client: Pick<Client, 'evaluate'>

  constructor(client: Pick<Client, 'evaluate'>) {
    this.client = client
  }

  /**
   * Somebody works in another program. From now on no window of the client gets the focus that it
   * asks for, until a person turns to one.
   */
  bringOtherProgramToFront(): Promise<void> {
    return this.client.evaluate((host) => host.desktop.bringOtherProgramToFront())
  }

  /** Every window that asks for the focus gets it, but only so much later. */
  grantFocusAfter(delayMs: number): Promise<void> {
    return this.client.evaluate((host, delay) => host.desktop.grantFocusAfter(delay), delayMs)
  }

  /** Sends letters and Enter to whatever has the focus, until `stopTyping` tells where they went. */
  typeAllTheTime(): Promise<void> {
    return this.client.evaluate((host) => host.desktop.typeAllTheTime())
  }

  stopTyping(): Promise<TypedKeys> {
    return this.client.evaluate((host) => host.desktop.stopTyping())
  }
}
