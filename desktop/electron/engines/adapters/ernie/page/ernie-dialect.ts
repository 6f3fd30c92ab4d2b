import { all, only } from '../../../../page/elements.ts'
import type { MonitorRuntime } from '../../../page-contract.ts'
import {
  allShown,
  isEnabled,
  isPresent,
  matchLabel,
  queryAll,
  wait,
} from '../../../page/chat-page.ts'
import {
  composerText,
  focusedComposer,
  holdFocus,
  selectAll,
} from '../../../page/controls/composer.ts'
import { cardPayload } from '../../../page/conversation/links.ts'
import type { Dialect } from '../../../page/dialect.ts'

const CARD = '[data-long-press-menu="link"][data-long-press-ext-info]'
const SEARCH_HEADER = /^搜索\s*(?:\d+\s*个关键词\s*共参考|全网)\s*\d+\s*篇资料$/u
const MAX_HEADER_CLICKS = 3

export const ERNIE_DIALECT: Dialect = {
  async focusComposer(runtime) {
    const hasFocus = (composer: Element) => composer === document.activeElement
    selectAll(await holdFocus(runtime, () => findOnlyComposer(runtime), hasFocus))
  },

  /** Typing can make the page replace its composer, which then holds the text without the focus. */
  readComposer(runtime) {
    const composer = focusedComposer(runtime) ? undefined : findOnlyComposer(runtime)
    composer?.focus()
    return composer && composerText(composer)
  },

  cards: (root) =>
    all(root, CARD).map((element) => ({
      element,
      url: cardPayload(element, 'data-long-press-ext-info').link,
      title: element.querySelector('[class*="_text_"]')?.textContent || element.textContent,
    })),

  /** The cards lie behind headers, which may lie behind further headers. */
  async expand(turn, { before, linksIn, opened }) {
    if (!turn.querySelector(`${CARD},.thinking-steps-title-extra`)) return undefined
    const clicked = new Set<Element>()
    while (clicked.size < MAX_HEADER_CLICKS) {
      const own = linksIn(turn)
      if (own.length > 0 && allShown(turn, CARD).length > 0) return opened(own)
      const header = allShown(turn, '[class*="_main-header_"]').find(
        (found) => !clicked.has(found) && matchLabel(found, SEARCH_HEADER),
      )
      if (!header) break
      clicked.add(header)
      header.click()
      await wait(200)
    }
    return { opened: clicked.size > 0, before }
  },
}

function findOnlyComposer({ selectors }: MonitorRuntime): HTMLElement | undefined {
  return only(
    queryAll(selectors.composer).filter((composer) => isPresent(composer) && isEnabled(composer)),
  )
}
