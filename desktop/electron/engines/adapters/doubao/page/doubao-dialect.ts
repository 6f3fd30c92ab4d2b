import { all, only } from '../../../../page/elements.ts'
import { findLabelled } from '../../../page/chat-page.ts'
import type { Dialect } from '../../../page/dialect.ts'
import { DURABLE_PATH, TEMPORARY_PATH } from '../doubao-addresses.ts'
import { awaitHydration, focusStableComposer } from './doubao-hydration.ts'

const SEARCH_HEADER = /^搜索\s*\d+\s*个关键词[，,]\s*参考\s*\d+\s*篇资料$/u
const BLANKS_AROUND_HAN =
  /(?<=[\u3400-\u9FFF])\s+(?=[A-Za-z\d])|(?<=[A-Za-z\d])\s+(?=[\u3400-\u9FFF])/gu

export const DOUBAO_DIALECT: Dialect = {
  awaitPage: awaitHydration,
  focusComposer: focusStableComposer,

  /** It titles a conversation after its question, but shortens and rewrites it. */
  history(question) {
    const beginning = titleForm(question).slice(0, 6)
    const saved = all<HTMLAnchorElement>(document, 'nav a[href]').filter(
      ({ origin, pathname, search, hash }) =>
        origin === location.origin && DURABLE_PATH.test(pathname) && !search && !hash,
    )
    const addresses = saved
      .filter((link) => titleForm(link.textContent ?? '').includes(beginning))
      .map(({ href }) => href)
    return {
      urls: beginning.length < 4 ? [] : [...new Set(addresses)],
      isFilled: saved.length > 0,
    }
  },

  comparable: (text) => text.replace(BLANKS_AROUND_HAN, ''),

  hasTemporaryAddress: () => TEMPORARY_PATH.test(location.pathname),

  answeredAt(turn) {
    if (!turn.matches('[data-testid="receive_message"]')) return undefined
    const times = all<HTMLTimeElement>(turn, 'time[datetime]').map(({ dateTime }) =>
      Date.parse(dateTime),
    )
    const time = only(times.filter(Number.isFinite))
    return time === undefined ? undefined : new Date(time).toISOString()
  },

  panels: (turn) => [findSearchBlock(turn)],

  expand(turn, { linksIn, opened }) {
    const block = findSearchBlock(turn)
    const own = block ? linksIn(block) : []
    if (own.length > 0) return opened(own)
    const header = findLabelled(block, '[data-copy-ignore]', SEARCH_HEADER)
    header?.click()
    return header && opened()
  },
}

function findSearchBlock(turn: HTMLElement): Element | undefined {
  return turn.querySelector('[data-plugin-identifier*="search_query_result_block"]') ?? undefined
}

function titleForm(text: string): string {
  return text
    .normalize('NFKC')
    .replace(/[\s\p{P}]/gu, '')
    .toLowerCase()
}
