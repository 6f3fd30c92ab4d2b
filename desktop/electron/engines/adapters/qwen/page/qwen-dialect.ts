import { all } from '../../../../page/elements.ts'
import { isExcuse } from '../../../answers/engine-excuse.ts'
import {
  captionOf,
  findLabelled,
  isPresent,
  isShown,
  matchLabel,
  wait,
} from '../../../page/chat-page.ts'
import { cardPayload } from '../../../page/conversation/links.ts'
import type { Dialect } from '../../../page/dialect.ts'

const BLOCK_ID = 'data-chat-answers-wrap'
const SOURCES_ANCHOR = '[id^="reference-link-anchor-"]'
const SOURCES_LABEL = /^\d+\s*篇来源$/u
const WORKFLOW_HEADER = /^已完成分析[，,]\s*共参考\s*\d+\s*篇资料$/u

/** An answer stands in a block with an id, which its source cards repeat. */
export const QWEN_DIALECT: Dialect = {
  requestFailed() {
    const block = all(document, `[${BLOCK_ID}]:not([${BLOCK_ID}$="-question"])`).findLast((found) =>
      isPresent(found),
    )
    return (block ? all(block, '[class*="retry-container-"]') : []).some(
      (notice) => isPresent(notice) && isExcuse(captionOf(notice)),
    )
  },

  searchBlock: findShownWorkflow,

  searchSummary(turn) {
    const label = findWorkflow(turn) ? undefined : findSourcesLabel(turn)
    return label && matchLabel(label, SOURCES_LABEL)?.[0]
  },

  /** The side panel may still show the cards of an earlier answer. */
  cards(root, turn) {
    const id = findBlock(turn)
      ?.getAttribute(BLOCK_ID)
      ?.replace(/-question$/u, '')
    if (!id) return []
    return all(root, '[data-c="refer_panel"][data-d="card"][data-click-extra]').flatMap(
      (element) => {
        const { req_id: requestId, url, title } = cardPayload(element, 'data-click-extra')
        if (requestId !== id || !element.id.startsWith(`deep-think-source-card-${id}-`)) return []
        return {
          element,
          url,
          title: element.querySelector('[class^="title-"]')?.textContent || title,
        }
      },
    )
  },

  panels(turn) {
    const sidePanel = document.querySelector('[data-testid="qianwen-layout-right-panel"]')
    return findBlock(turn) ? [findWorkflow(turn), sidePanel ?? undefined] : []
  },

  async expand(turn, { before, linksIn, opened }) {
    const label = findSourcesLabel(turn)
    const workflow = findShownWorkflow(turn)
    if (!label && !workflow) return undefined
    const ownLinks = () => (workflow ? linksIn(workflow) : [])
    // A click on the header of an open card would fold it again.
    const header =
      ownLinks().length === 0 &&
      findLabelled(workflow, '[class*="cursor-pointer"]', WORKFLOW_HEADER)
    if (header) {
      header.click()
      await wait(200)
    }
    label?.click()
    const own = ownLinks()
    return header || label || own.length > 0 ? opened(own) : { opened: false, before }
  },

  announcedSources: (turn) =>
    /(\d+)\s*篇来源/u.exec(findBlock(turn)?.querySelector(SOURCES_ANCHOR)?.textContent ?? '')?.[1],
}

function findBlock(turn: HTMLElement): Element | null {
  return turn.closest(`[${BLOCK_ID}]`)
}

function findWorkflow(turn: HTMLElement): HTMLElement | undefined {
  return findBlock(turn)?.querySelector<HTMLElement>('[data-card_name="bar_workflow"]') ?? undefined
}

function findShownWorkflow(turn: HTMLElement): HTMLElement | undefined {
  const workflow = findWorkflow(turn)
  return isShown(workflow) ? workflow : undefined
}

function findSourcesLabel(turn: HTMLElement): HTMLElement | undefined {
  return findLabelled(findBlock(turn), `${SOURCES_ANCHOR} [class*="link-title-"]`, SOURCES_LABEL)
}
