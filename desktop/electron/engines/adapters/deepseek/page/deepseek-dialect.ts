import { all } from '../../../../page/elements.ts'
import { allShown, CONTROLS, isEnabled, isShown, matchLabel } from '../../../page/chat-page.ts'
import type { Dialect } from '../../../page/dialect.ts'

const MESSAGE = '.ds-message'
const REASONING = '.ds-think-content'
const SOURCES_LABEL = /^(\d+)\s*个网页$/u
const READ_ALOUD = /^(?:朗读|阅读朗读|read aloud)$/iu

/** An answer stands in a message, beside its reasoning and the line that counts its sources. */
export const DEEPSEEK_DIALECT: Dialect = {
  /** It pauses without any sign of writing; only a whole answer can be read aloud. */
  progress(turn, isWriting) {
    // Reasoning is markup like an answer's, and stands there alone until the answer begins.
    if (turn.closest(REASONING)) return { finished: false, streaming: true }
    if (!turn.matches('.ds-assistant-message-main-content')) return undefined
    const message = turn.closest(MESSAGE)
    const exchange = message?.parentElement
    const finished =
      !!exchange &&
      all(exchange, MESSAGE).length === 1 &&
      allShown(exchange, CONTROLS).some(
        (control) => !message.contains(control) && readsAloud(control),
      )
    return { finished, streaming: isWriting || !finished }
  },

  searchSummary(turn) {
    const message = turn.closest(MESSAGE)
    return (message ? all(message, 'span') : [])
      .filter((span) => !turn.contains(span) && isShown(span))
      .map((span) => matchLabel(span, /^搜索到\s*\d+\s*个网页$/u)?.[0])
      .find(Boolean)
  },

  /** Reasoning can fill several blocks. It counts like the one answer that will take their place. */
  pairTurns: (turns) => ({
    turns: turns.filter((turn, index) => {
      const next = turns[index + 1]?.closest(MESSAGE)
      return !next || !turn.closest(REASONING) || next !== turn.closest(MESSAGE)
    }),
  }),

  linkTitle: (link) => link.querySelector('.search-view-card__title')?.textContent,

  panels: (turn) => [
    ...(findSourcesControl(turn) ? resultPanels() : []),
    turn.closest(MESSAGE) ?? undefined,
  ],

  expand(turn, { linksIn, opened }) {
    const control = findSourcesControl(turn)
    if (!control?.parentElement) return undefined
    const own = linksIn(control.parentElement)
    control.click()
    return opened(own)
  },

  announcedSources(turn) {
    const control = findSourcesControl(turn)
    return control && matchLabel(control, SOURCES_LABEL)?.[1]
  },
}

function readsAloud(control: HTMLElement): boolean {
  const labels = [
    control.getAttribute('aria-label'),
    control.getAttribute('title'),
    control.textContent,
    control.innerText,
  ]
  return isEnabled(control) && labels.some((label) => READ_ALOUD.test(label?.trim() ?? ''))
}

function findSourcesControl(turn: HTMLElement): HTMLElement | undefined {
  const message = turn.closest(MESSAGE)
  return (message ? allShown(message, ':scope > *') : []).find(
    (child) => !turn.contains(child) && matchLabel(child, SOURCES_LABEL),
  )
}

function resultPanels(): HTMLElement[] {
  return allShown(document, '.ds-scroll-area').filter((panel) =>
    all(panel.parentElement ?? panel, ':scope > *').some(
      (sibling) => sibling !== panel && matchLabel(sibling, /^搜索结果$/u),
    ),
  )
}
