import type * as Electron from 'electron'
import type { ProtocolSession } from './browser.ts'

type Command = (page: ProtocolSession) => Promise<unknown>

/**
 * Where a page has been. Hosts ask without waiting, even while they hear of a navigation, so a new
 * address is entered at once and the browser's own list replaces the guess a moment later.
 */
export class PageHistory implements HistoryInterface {
  private readonly ask: (command: Command) => void
  private readonly move: (command: Command) => void
  private entries: readonly { id: number; url: string }[] = []
  private index = -1

  /** `move` is for commands that make the page load something. */
  constructor({ ask, move }: Record<'ask' | 'move', (command: Command) => void>) {
    this.ask = ask
    this.move = move
  }

  /** The page shows this address now. */
  arrived(url: string): void {
    const first = this.entries.length === 0
    const near = [this.index, this.index - 1, this.index + 1]
    const known = near.find((index) => this.entries[index]?.url === url)
    if (known === undefined) {
      this.entries = [...this.entries.slice(0, this.index + 1), { id: 0, url }]
      this.index++
    } else {
      this.index = known
    }
    this.ask(async (page) => {
      // Every page begins with an empty document, which Electron has not either.
      if (first) await page.send('Page.resetNavigationHistory')
      const { currentIndex, entries } = await page.send('Page.getNavigationHistory')
      this.entries = entries
      this.index = currentIndex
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
