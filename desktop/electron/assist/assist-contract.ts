/** What the host, its code inside a page and the service's assistance agree on. It needs nothing of them. */

export const MAX_NODES = 140

/** In CSS pixels of the top document's viewport. */
export interface AssistBox {
  x: number
  y: number
  width: number
  height: number
}

export interface SkeletonOptions {
  maxNodes?: number
  /** Where the page shows it, the skeleton says so instead of quoting it. */
  expectedTitle?: string
  includeAnswerContainers?: boolean
}

export interface AiAssistNode {
  /** Stands in the element's `data-vyr-ai-idx` until the next skeleton is taken. */
  id: number
  tag: string
  text: string
  rect: AssistBox
  selectorHint: string
  role?: string
  type?: string
  contentEditable?: true
  placeholder?: string
  ariaLabel?: string
  href?: string
  exactTitleMatch?: true
  inDialog?: true
}

/** A page's controls and short texts. It holds no field's value and nothing of what an editor holds. */
export interface AiAssistSkeleton {
  page: { origin: string; pathname: string; viewport: { width: number; height: number } }
  nodes: AiAssistNode[]
  matchedTitleNodeIds: number[]
  candidateTimestamps: { nodeId: number; text: string }[]
  /** What the screenshot must black out. */
  maskRects: AssistBox[]
}

/** The service's answer. Nothing in it is ever run or typed. */
export interface AiAssistDecision {
  verdict: string
  action?: string
  nodeId?: number
  secondaryNodeId?: number
  answerNodeId?: number
  timestampNodeId?: number
  urlNodeId?: number
  resultState?: string
  hardWallKind?: string
  probeState?: string
  userMessage?: string
  selectorCandidate?: string
  secondarySelectorCandidate?: string
}

/** Whose consultations these are. */
export interface AssistIdentity {
  channel: 'publishing' | 'monitor' | 'probe'
  /** A platform's or an engine's key. */
  targetKey: string
  taskId: string
}

/** A screenshot and what is to be drawn on it, in the picture's own pixels. */
export interface Annotation {
  jpegBase64: string
  width: number
  height: number
  marks: (AssistBox & { id: number })[]
  masks: AssistBox[]
  maxBytes: number
}
