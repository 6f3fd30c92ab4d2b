import { all } from '../../../../page/elements.ts'
import type { MonitorRuntime } from '../../../page-contract.ts'
import {
  allShown,
  closestAny,
  isEnabled,
  queryAll,
  renderedText,
  wait,
} from '../../../page/chat-page.ts'
import {
  composerText,
  failWithoutComposer,
  focusedComposer,
  holdFocus,
  selectContents,
} from '../../../page/controls/composer.ts'
import type { Dialect, PairedTurns } from '../../../page/dialect.ts'

const USER_TEXT = '[data-conv-speaker="human"] .hyc-content-text'
const AI_TURN = '[data-conv-speaker="ai"]'
const TOOLBAR = '.agent-chat__conv--ai__toolbar'
const REASONING = '.hyc-component-deep-search-agent__think-container'
const SOURCE_LIST = '.hyc-card-box-search-ref__content'
const SOURCE_BOXES = `.hyc-card-box-search-ref__container,${SOURCE_LIST},.agent-dialogue-references`
const CARDS =
  '.hyc-card-box-search-ref-content-detail[data-url],.agent-dialogue-references .hyc-common-markdown__ref_card[data-url]'
const CITATION_LABEL = /^引用\s*\d+\s*篇资料作为参考$/u

export const YUANBAO_DIALECT: Dialect = {
  /** Every new document shows the guest's page for some seconds, also to those who are signed in. */
  async awaitPage(first, inspect, { timing }) {
    const timeLeft = () => timing.readyMs - performance.now()
    let page = first
    while (page.loginRequired && !page.challenge && timeLeft() > 0) {
      await wait(Math.min(250, timeLeft()))
      page = inspect()
    }
    return page
  },

  async focusComposer(runtime) {
    const hasFocus = (composer: Element) => composer.contains(document.activeElement)
    selectContents(await holdFocus(runtime, () => findComposer(runtime), hasFocus))
  },

  readComposer(runtime) {
    const anchor = getSelection()?.anchorNode
    const selected = anchor instanceof Element ? anchor : anchor?.parentElement
    const composer = focusedComposer(runtime) ?? closestAny(selected, runtime.selectors.composer)
    return composerText(composer ?? failWithoutComposer())
  },

  pairTurns(turns, question) {
    if (turns.some((turn) => turn.matches(AI_TURN))) return answersTo(question, turns)
    const userTurns = allShown(document, USER_TEXT)
    return userTurns.length > 0 ? { turns, userTurns } : undefined
  },

  progress(turn) {
    if (!turn.matches(AI_TURN)) return undefined
    const shows = (selector: string) => allShown(turn, selector).length > 0
    const isDone = shows('.hyc-content-md-done')
    const { convStatus, convOutputting } = turn.dataset
    const finished =
      (convStatus === 'finished' || (convStatus === undefined && isDone)) &&
      convOutputting === 'false' &&
      (isDone || shows(`${TOOLBAR} [aria-label="复制"]`))
    return { finished, streaming: !finished }
  },

  besideAnswer: `${TOOLBAR},.agent-chat__conv--ai__promptHintV2,${REASONING},${SOURCE_BOXES}`,
  besideCitations: SOURCE_BOXES,
  reasoning: REASONING,
  reasoningPlaceholder: /^(?:已处理|思考中|处理中|快速回答)(?:\s*快速回答)?$/u,

  searchSummary: (turn) => CITATION_LABEL.exec(citationLabel(turn))?.[0],

  cards: (root) =>
    all(root, CARDS).map((element) => ({
      element,
      url: element.dataset.url,
      title:
        element.dataset.title ||
        element.querySelector('.hyc-common-markdown__ref_card-title')?.textContent ||
        element.textContent,
    })),

  panels: (turn) => (findCitationControl(turn) ? all(document, SOURCE_LIST) : []),

  /** The toolbar of a saved conversation shows only under the mouse, but works without. */
  expand(turn, { opened }) {
    const control = findCitationControl(turn)
    if (!control || !CITATION_LABEL.test(citationLabel(turn))) return undefined
    if (control.matches('[aria-disabled="true"],[class*="disabled" i]')) return undefined
    control.click()
    return opened()
  },

  announcedSources: (turn) => /引用\s*(\d+)\s*篇资料/u.exec(citationLabel(turn))?.[1],
}

function findComposer({ selectors }: MonitorRuntime): HTMLElement | undefined {
  return queryAll(selectors.composer).find((composer) => {
    const { width, height } = composer.getBoundingClientRect()
    return width > 0 && height > 0 && isEnabled(composer)
  })
}

/** Only the turns that directly follow this very question. */
function answersTo(question: string, turns: HTMLElement[]): PairedTurns {
  const speakers = allShown(document, '[data-conv-speaker]')
  const userTurns = allShown(document, USER_TEXT).filter(
    (text) => renderedText(text) === question.trim(),
  )
  const followsQuestion = (turn: HTMLElement) => {
    const previous = speakers[speakers.indexOf(turn) - 1]
    return userTurns.some((asked) => previous?.contains(asked))
  }
  return { turns: turns.filter(followsQuestion), userTurns }
}

function findCitationControl(turn: HTMLElement): HTMLElement | null {
  return turn.querySelector(`${TOOLBAR} [data-toolbar-type="citation"]`)
}

function citationLabel(turn: HTMLElement): string {
  return findCitationControl(turn)?.getAttribute('aria-label') ?? ''
}
