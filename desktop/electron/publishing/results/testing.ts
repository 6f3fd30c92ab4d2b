import type { BrowserWindow } from 'electron'
import type { PageFailureBundle } from '../../diagnostics/bundles/page-bundle.ts'
import { builtinPageScripts } from '../scripts/page-scripts.ts'
import type { ResultQuery, ResultState } from '../window/window-contract.ts'
import type { ResultReadOptions, ResultWindow } from './machine/read-options.ts'
import type { ManagementList, PageResultSource } from './result-source.ts'

export const LIST = 'https://www.zhihu.com/list'
export const POST = 'https://zhuanlan.zhihu.com/p/1'
export const OTHER_POST = 'https://zhuanlan.zhihu.com/p/2'
export const CREATED_AT = Date.parse('2026-03-04T03:00:00.000Z')
export const ARTICLE = { title: '标题', content: '<p>正文</p>', contentHash: 'c'.repeat(64) }
export const RECEIPT = { url: POST, contentHash: ARTICLE.contentHash }

/** A platform with a list. Its `public` takes a page for the article whose title is the article's. */
export function listedPlatform(list: Partial<ManagementList> = {}): PageResultSource {
  return {
    pages: {
      platformKey: 'zhihu',
      name: '知乎',
      errorPrefix: 'ZH',
      commandFunction: 'function (_, input) { return { matches: document.title === input.title } }',
      commands: {},
      commandHosts: ['www.zhihu.com', 'zhuanlan.zhihu.com'],
    },
    publicUrl: (address) => /^https:\/\/zhuanlan\.zhihu\.com\/p\/\d+/u.exec(address)?.[0] ?? null,
    prepare: ({ title }) => ({ content: { title } }),
    manager: { url: LIST, ...list },
  }
}

type Page = Partial<ResultState> & { matches?: boolean }

/** A window without a browser, with a clock that only the reader's pauses move. */
export class PaperWindow implements ResultWindow {
  /** An address without a page can't be read. */
  readonly pages: Record<string, Page | undefined>
  /** Loads, clicks and the end, each with its second. */
  readonly steps: string[] = []
  /** Where a click on the row leads. */
  opens: string | undefined
  elapsedMs = 0
  bundles = 0
  /** When the list might be scrolled last. */
  scrolledAtMs: number | undefined
  private address = ''
  private wasShown = false

  constructor(pages: PaperWindow['pages']) {
    this.pages = pages
  }

  readonly window = {
    isDestroyed: () => false,
    isVisible: () => false,
    isMinimized: () => false,
    getChildWindows: () => [],
    setTitle: () => {},
  } as unknown as BrowserWindow

  /** Options by which the reader opens this window. `at` changes the world in a given second. */
  options(at: Record<number, () => unknown> = {}): ResultReadOptions {
    return {
      record: { claim: { article: ARTICLE } },
      task: { createdAt: new Date(CREATED_AT).toISOString() },
      cookies: [],
      pageScripts: builtinPageScripts('zhihu'),
      signal: new AbortController().signal,
      verify: () => {},
      isOthersReceipt: async () => false,
      openWindow: async () => this,
      now: () => CREATED_AT + this.elapsedMs,
      pause: async (durationMs) => {
        this.elapsedMs += durationMs
        at[this.elapsedMs / 1000]?.()
      },
      timeoutMs: 100_000,
      observationUntil: CREATED_AT + 50_000,
    }
  }

  note(step: string): void {
    this.steps.push(`${this.elapsedMs / 1000} ${step}`)
  }

  async load(address: string): Promise<void> {
    this.note(address)
    this.address = address
  }

  async openRecheckResult(): Promise<boolean> {
    this.note('click')
    this.wasShown = true
    this.address = this.opens ?? this.address
    return true
  }

  async readResultState({ scrolls }: ResultQuery): Promise<ResultState | undefined> {
    if (scrolls) this.scrolledAtMs = this.elapsedMs
    const page = this.pages[this.address]
    return page && { recheckVersion: 1, state: 'normal', ...page }
  }

  async collectFailureBundle(): Promise<PageFailureBundle> {
    this.bundles += 1
    return {} as PageFailureBundle
  }

  url = () => this.address
  command = async () => ({ matches: this.pages[this.address]?.matches })
  refreshNeteaseResult = async () => true
  focus = () => (this.wasShown = true)
  hasBeenShown = () => this.wasShown
  diagnostic = () => ({ pageKind: 'other' })
  collectDiagnostic = async () => {}
  dispose = async () => this.note('closed')
}
