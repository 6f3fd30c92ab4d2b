import type * as Electron from 'electron'
import type { ProtocolSession } from '../chromium/browser.ts'

type Command = (page: ProtocolSession) => Promise<unknown>
type Asking = (command: Command) => void

/**
 * Where a page has been. Hosts ask without waiting, even while they hear of a navigation, so a new
 * address is entered at once and the browser's own list replaces the guess when the page rests.
 */
export class PageHistory implements HistoryInterface {
  private readonly ask: Asking
  private readonly move: Asking
  /** Whether the browser's list begins with an empty document, which Electron's has not. */
  private startsBlank: boolean
  private entries: readonly { url: string }[] = []
  private index = -1

  /** `move` is for commands that make the page load something. */
  constructor(options: { ask: Asking; move: Asking; startsBlank: boolean }) {
    this.ask = options.ask
    this.move = options.move
    this.startsBlank = options.startsBlank
  }

  /** The page shows this address now. */
  arrived(url: string): void {
    const near = [this.index, this.index - 1, this.index + 1]
    const known = near.find((index) => this.entries[index]?.url === url)
    this.index = known ?? this.index + 1
    if (known === undefined) this.entries = [...this.entries.slice(0, this.index), { url }]
  }

  /** The page has stopped loading; only now the browser's list is certain. */
  rested(): void {
    if (this.entries.length === 0) return
    this.ask(async (page) => {
      const { currentIndex, entries } = await page.send('Page.getNavigationHistory')
      const hidden = this.startsBlank ? 1 : 0
      this.entries = entries.slice(hidden)
      this.index = currentIndex - hidden
      if (!this.startsBlank || this.entries.length > 1) return
      // So that the page's own way back does not lead there. It forgets all but the present entry,
      // so later is too late; and it fails while the next load begins.
      await page.send('Page.resetNavigationHistory')
      this.startsBlank = false
    })
  }

  length(): number {
    return this.entries.length
  }

  getActiveIndex(): number {
    return this.index
  }

  canGoBack(): boolean {
    return this.index > 0
  }

  canGoForward(): boolean {
    return this.index < this.entries.length - 1
  }

  goBack(): void {
    this.goBy(-1)
  }

  goForward(): void {
    this.goBy(1)
  }

  private goBy(steps: number): void {
    if (!this.entries[this.index + steps]) return
    this.move(async (page) => {
      const { currentIndex, entries } = await page.send('Page.getNavigationHistory')
      const entry = entries[currentIndex + steps]
      if (entry) await page.send('Page.navigateToHistoryEntry', { entryId: entry.id })
    })
  }
}

type HistoryInterface = Pick<
  Electron.NavigationHistory,
  'canGoBack' | 'canGoForward' | 'getActiveIndex' | 'goBack' | 'goForward' | 'length'
>
