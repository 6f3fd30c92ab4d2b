import { closestAny, matchesOf, queryAll, renderedText, twoFrames } from '../../page/chat-page.ts'
import { composerText, isTextField } from '../../page/controls/composer.ts'
import { followQuestion } from '../../page/conversation/asked-question.ts'

/** The window's own small looks at a page, which no pack replaces. */
const PROBES = {
  hasFocus: () => document.hasFocus(),
  twoFrames,

  /** For packs whose read doesn't tell it. */
  latestUserMatches(selectors: string[], question: string): boolean {
    const userTurns = queryAll(selectors).filter((turn) => turn.getBoundingClientRect().height > 0)
    const isQuestion = (turn: HTMLElement) => renderedText(turn) === question.trim()
    const { asked, since } = followQuestion(userTurns, [], isQuestion)
    return !!asked && since.length === 0
  },

  /** Marks the node with its role, and keeps the selectors that really lead to it. */
  heal(nodeId: number, candidates: string[], role: string) {
    const node = findNode(nodeId)
    node?.setAttribute('data-vyr-ai-monitor', role)
    const leadsToNode = (selector: string) =>
      matchesOf(selector).some((found) => !node || node.contains(found)) ||
      !!closestAny(node, [selector])
    return { tagged: !!node, valid: candidates.filter(leadsToNode) }
  },

  /** Focuses the node for typing; false when it is gone. */
  emptyNode(nodeId: number): boolean {
    const node = findNode(nodeId)
    if (!node) return false
    node.focus()
    if (isTextField(node)) node.value = ''
    else if (node.isContentEditable) node.textContent = ''
    else return true
    node.dispatchEvent(new Event('input', { bubbles: true }))
    return true
  },

  readNode(nodeId: number): string | null {
    const node = findNode(nodeId)
    return node && composerText(node)
  },
}

export default function windowProbe(name: keyof typeof PROBES, ...inputs: unknown[]): unknown {
  return (PROBES[name] as (...given: unknown[]) => unknown)(...inputs)
}

/** The assistance numbers the nodes that it was shown. */
function findNode(nodeId: number): HTMLElement | null {
  return document.querySelector(`[data-vyr-ai-idx="${Math.trunc(nodeId)}"]`)
}
