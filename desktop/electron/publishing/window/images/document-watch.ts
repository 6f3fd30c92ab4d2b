import { after } from '../../../core/timers.ts'
import type { DocumentIdentity } from './editor-document.ts'

export interface DocumentWatchOptions {
  identity: DocumentIdentity
  /** For how long the page may rewrite its history entry with the same address; undefined for not at all. */
  historyLimitMs: number | undefined
  onChanged: () => void
}

/** The members of the browser's events that are looked at here. */
export interface DocumentEvent {
  frameId?: string
  frame?: { id: string }
  url?: string
  navigationType?: string
}

/**
 * The browser tells of a rewritten history entry as of a whole load: started, moved within the
 * document, stopped. Until the end it can't be told from a real one.
 */
interface HistoryCycle {
  moved: boolean
  ended: Promise<void>
  end: () => void
}

/** Tells when the document for which an image was armed is no longer the one that the window shows. */
export class DocumentWatch {
  private readonly options: DocumentWatchOptions
  private cycle: HistoryCycle | undefined

  constructor(options: DocumentWatchOptions) {
    this.options = options
  }

  get isUndecided(): boolean {
    return this.cycle !== undefined
  }

  async decided(): Promise<void> {
    while (this.cycle) await this.cycle.ended
  }

  /** An event of the developer-tools protocol. */
  hear(method: string, event: DocumentEvent): void {
    const { identity, onChanged } = this.options
    if (method === 'DOM.documentUpdated') return onChanged()
    if ((event.frameId ?? event.frame?.id) !== identity.frameId) return
    switch (method) {
      case 'Page.frameNavigated':
      case 'Page.documentOpened':
      case 'Page.frameDetached':
        return onChanged()
      case 'Page.frameStartedLoading':
        return this.beginCycle()
      case 'Page.navigatedWithinDocument':
        if (event.navigationType !== 'historyApi' || !this.tolerates(event.url)) onChanged()
        else if (this.cycle) this.cycle.moved = true
        return
      case 'Page.frameStoppedLoading':
        if (this.cycle?.moved === false) onChanged()
        return this.endCycle()
    }
  }

  /** The window's own news of a navigation of its main frame. */
  navigationStarted(address: string, inPlace: boolean): void {
    if (!inPlace || !this.tolerates(address)) this.options.onChanged()
  }

  endCycle(): void {
    this.cycle?.end()
    this.cycle = undefined
  }

  private tolerates(address: string | undefined): boolean {
    return this.options.historyLimitMs !== undefined && address === this.options.identity.address
  }

  private beginCycle(): void {
    const { historyLimitMs, onChanged } = this.options
    if (historyLimitMs === undefined || this.cycle) return onChanged()
    const stopTimer = after(historyLimitMs, onChanged)
    let resolve!: () => void
    const ended = new Promise<void>((settle) => {
      resolve = settle
    })
    const end = (): void => {
      stopTimer()
      resolve()
    }
    this.cycle = { moved: false, ended, end }
  }
}
