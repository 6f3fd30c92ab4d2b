import { canonicalText } from '../../page/page-text.ts'
import { MAX_NODES, type AiAssistSkeleton, type SkeletonOptions } from '../assist-contract.ts'
import { NODE_NUMBER, removeMarks } from './marked-nodes.ts'
import { Candidates } from './skeleton/candidates.ts'
import { addControls } from './skeleton/control-passes.ts'
import { sensitiveRegions } from './skeleton/masks.ts'
import { describeNode, findTimestamp } from './skeleton/node-description.ts'
import { redact } from './skeleton/redaction.ts'
import { addAnswerContainers, addTexts } from './skeleton/text-passes.ts'
import { viewportSize, walkedDocuments } from './skeleton/view.ts'

const NODE_CAP = 160

/** Numbers what the page shows and describes it. The numbers are its only change to the page. */
export default function collectAiAssistDomSkeleton(options: SkeletonOptions): AiAssistSkeleton {
  const { maxNodes = 0, expectedTitle, includeAnswerContainers = false } = options
  const limit = maxNodes > 0 ? Math.min(maxNodes, NODE_CAP) : MAX_NODES
  const title = canonicalText(expectedTitle)
  // Also in frames that aren't walked this time: an old number there would be found as a new one.
  removeMarks(NODE_NUMBER)

  const candidates = new Candidates()
  for (const root of walkedDocuments()) {
    addControls(root, candidates)
    if (includeAnswerContainers) addAnswerContainers(root, candidates)
    addTexts(root, candidates, { title, includeAnswerContainers, enough: 2 * limit })
  }

  const chosen = candidates.ranked().slice(0, limit)
  const nodes = chosen.map((candidate, index) => describeNode(candidate, index + 1, title))
  const candidateTimestamps = chosen.flatMap(({ element }, index) => {
    const text = nodes[index]?.exactTitleMatch ? undefined : findTimestamp(element)
    return text ? [{ nodeId: index + 1, text }] : []
  })
  // Last, because every write makes the browser lay the page out again for the next read.
  chosen.forEach(({ element }, index) => element.setAttribute(NODE_NUMBER, String(index + 1)))
  return {
    page: {
      origin: location.origin,
      pathname: redact(location.pathname),
      viewport: viewportSize(),
    },
    nodes,
    matchedTitleNodeIds: nodes.filter((node) => node.exactTitleMatch).map(({ id }) => id),
    candidateTimestamps,
    maskRects: sensitiveRegions(),
  }
}
