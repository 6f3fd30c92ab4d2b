import { all } from '../../../page/elements.ts'
import type { Citation, Expansion } from '../../page-contract.ts'
import { allShown, CONTROLS, isShown, labelOf, wait } from '../chat-page.ts'
import type { Conversation } from './conversation.ts'
import { linksIn } from './links.ts'

const PANELS = [
  '[role="dialog"],[class*="citation"],[class*="reference"],[class*="source-list"]',
  '[class*="sources-panel"],[class*="search-result"],[class*="ref-list"]',
].join()
const SOURCES_LABEL = /参考|引用|来源|资料|搜索结果|sources|references|citations/iu
const OTHER_LABEL = /复制|分享|copy|share/iu

const MAX_AWAITED_SOURCES = 200
const FILL_LIMIT_MS = 8000
const FILL_STEP_MS = 150

/** Opens the sources of the latest answer, and tells which links the panels showed before. */
export async function expandSources(conversation: Conversation): Promise<Expansion> {
  const { dialect, latest } = conversation
  const before = panelLinks(conversation).map(({ url }) => url)
  if (!latest) return { opened: false, before }
  const opened = (own: Citation[] = []) => ({
    opened: true,
    before: before.filter((address) => !own.some(({ url }) => url === address)),
  })
  const expansion = await dialect.expand?.(latest, {
    before,
    opened,
    linksIn: (root) => linksIn(conversation, root),
  })
  if (expansion) return expansion

  const control = allShown(latest, CONTROLS).find(opensSources)
  control?.click()
  return { opened: !!control, before }
}

/** Where the engine announces how many there are, a panel that fills slowly is waited for. */
export async function collectSources(
  conversation: Conversation,
  previousLinks: readonly string[],
): Promise<Citation[]> {
  const { dialect, latest } = conversation
  const announced = Number((latest && dialect.announcedSources?.(latest)) ?? 0)
  const expected = announced > MAX_AWAITED_SOURCES ? 0 : announced
  const deadline = Date.now() + FILL_LIMIT_MS
  let sources = newSources(conversation, previousLinks)
  while (sources.length < expected && Date.now() < deadline) {
    await wait(FILL_STEP_MS)
    sources = newSources(conversation, previousLinks)
  }
  return sources
}

function opensSources(control: HTMLElement): boolean {
  const label = labelOf(control)
  return (
    !(control as HTMLButtonElement).disabled &&
    SOURCES_LABEL.test(label) &&
    !OTHER_LABEL.test(label)
  )
}

function newSources(conversation: Conversation, previousLinks: readonly string[]): Citation[] {
  const sources = new Map<string, Citation>()
  for (const link of panelLinks(conversation)) {
    const known = sources.get(link.url)
    const hasTitle = known && known.title !== new URL(known.url).hostname
    if (!hasTitle && !previousLinks.includes(link.url)) sources.set(link.url, link)
  }
  return [...sources.values()]
}

function panelLinks(conversation: Conversation): Citation[] {
  const { dialect, latest } = conversation
  const own = (latest && dialect.panels?.(latest)) ?? []
  return [...new Set([...all(document, PANELS), ...own])].flatMap((panel) =>
    panel && isShown(panel) && !panel.closest('nav,header,footer')
      ? linksIn(conversation, panel)
      : [],
  )
}
