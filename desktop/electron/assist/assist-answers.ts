/** Reads what a page and the service answer. An engine's page shares its world with the skeleton. */
import { isRecord, isText, isWhole } from '#bridge/shapes.ts'
import { listOf } from '../core/foreign-data.ts'
import { accepted, each, pick } from '../diagnostics/events/value-readers.ts'
import {
  MAX_NODES,
  type AiAssistDecision,
  type AiAssistNode,
  type AiAssistSkeleton,
  type AssistBox,
} from './assist-contract.ts'

const MAX_NODE_TEXT = 512

const isNodeId = (value: unknown): value is number => isWhole(value, 1, Number.MAX_SAFE_INTEGER)
const isShortText = (value: unknown): value is string => isText(value, 0, MAX_NODE_TEXT)
const anyText = accepted((value) => typeof value === 'string')
const shortText = accepted(isShortText)
const onlyTrue = accepted((value) => value === true)

const DECISION = {
  ...each(['verdict', 'action', 'resultState', 'hardWallKind', 'probeState'], anyText),
  ...each(['userMessage', 'selectorCandidate', 'secondarySelectorCandidate'], anyText),
  ...each(
    ['nodeId', 'secondaryNodeId', 'answerNodeId', 'timestampNodeId', 'urlNodeId'],
    accepted(isNodeId),
  ),
}

const NODE_DETAILS = {
  ...each(['role', 'type'], shortText),
  contentEditable: onlyTrue,
  ...each(['placeholder', 'ariaLabel', 'href'], shortText),
  ...each(['exactTitleMatch', 'inDialog'], onlyTrue),
}

/** A member of the wrong type counts as absent. */
export function parseDecision(reply: unknown): AiAssistDecision | undefined {
  return isRecord(reply) ? { verdict: 'uncertain', ...pick(reply, DECISION) } : undefined
}

/** Undefined for a page that shows nothing or isn't on https, and when a mask can't be read. */
export function parseSkeleton(answer: unknown): AiAssistSkeleton | undefined {
  if (!isRecord(answer)) return undefined
  const page = parsePage(answer.page)
  const nodes = listOf(answer.nodes).slice(0, MAX_NODES).flatMap(parseNode)
  const maskRects = listOf(answer.maskRects).map(parseBox)
  if (!page || nodes.length === 0 || !maskRects.every((box) => box !== undefined)) return undefined
  return {
    page,
    nodes,
    matchedTitleNodeIds: nodes.filter((node) => node.exactTitleMatch).map(({ id }) => id),
    candidateTimestamps: listOf(answer.candidateTimestamps).slice(0, MAX_NODES).flatMap(parseStamp),
    maskRects,
  }
}

export function parseBox(value: unknown): AssistBox | undefined {
  if (!isRecord(value)) return undefined
  const { x, y, width, height } = value
  const box = { x, y, width, height }
  return Object.values(box).every(Number.isFinite) ? (box as AssistBox) : undefined
}

function parsePage(value: unknown): AiAssistSkeleton['page'] | undefined {
  if (!isRecord(value) || !isRecord(value.viewport)) return undefined
  const { origin, pathname } = value
  const size = parseBox({ ...value.viewport, x: 0, y: 0 })
  if (!size || !isShortText(origin) || !origin.startsWith('https://')) return undefined
  if (typeof pathname !== 'string') return undefined
  return { origin, pathname, viewport: { width: size.width, height: size.height } }
}

function parseNode(value: unknown): AiAssistNode[] {
  if (!isRecord(value)) return []
  const { id, tag, text, selectorHint } = value
  const rect = parseBox(value.rect)
  const isDescribed = isShortText(tag) && isShortText(text) && isShortText(selectorHint)
  if (!isNodeId(id) || !rect || !isDescribed) return []
  return [{ id, tag, text, rect, selectorHint, ...pick(value, NODE_DETAILS) }]
}

function parseStamp(value: unknown): AiAssistSkeleton['candidateTimestamps'] {
  if (!isRecord(value)) return []
  const { nodeId, text } = value
  return isNodeId(nodeId) && isShortText(text) ? [{ nodeId, text }] : []
}
