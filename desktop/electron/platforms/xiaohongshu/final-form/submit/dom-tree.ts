/**
 * Reads the tree that the debugger answers for a document. It is the only view into closed shadow roots,
 * and its size is the page's choice, so everything about it is bounded.
 */
import { isRecord, isWellFormedText, isWhole, oneOf } from '#bridge/shapes.ts'
import { plainList } from '../../shared/plain-data.ts'
import { must, refuse } from '../../shared/refused.ts'
import { words } from '../../shared/step-row.ts'

const LIMITS = {
  nodes: 20_000,
  depth: 128,
  keys: 40,
  name: 256,
  text: 262_144,
  allTexts: 4_000_000,
  work: 400_000,
  attributes: 512,
  styleSheets: 1000,
  shadowRoots: 8,
  pseudoElements: 64,
}

export const NODE = { element: 1, text: 3, comment: 8, document: 9, fragment: 11 } as const

const OTHER_TEXTS = words(`
  documentURL baseURL publicId systemId internalSubset xmlVersion name value pseudoType
  pseudoIdentifier shadowRootType frameId compatibilityMode
`)
const FLAGS = ['isSVG', 'isScrollable', 'affectedByStartingStyles']
const ATTRIBUTE_NAME = /^[^\p{Cc} "'<>/=]{1,256}$/u
const isShadowType = oneOf(['closed', 'open', 'user-agent'])

type RawNode = Record<string, unknown>

export interface TreeNode {
  readonly type: number
  readonly name: string
  readonly localName: string
  readonly value: string
  readonly backendNodeId: number
  /** Good until the document is asked for again. */
  readonly nodeId: number | undefined
  readonly shadowRootType: unknown
  readonly attributes: ReadonlyMap<string, string>
  readonly parent: TreeNode | undefined
  /** Reached from the document through children alone. */
  readonly isLight: boolean
  readonly children: TreeNode[]
  readonly shadowRoots: TreeNode[]
  readonly pseudoElements: TreeNode[]
}

type Edge = 'children' | 'shadowRoots' | 'pseudoElements'

/** Every node, depth first. Refuses a tree that isn't sound. */
export function readDomTree(root: unknown): TreeNode[] {
  const reader = new TreeReader()
  reader.visit(root, undefined, 'children', 0)
  return reader.nodes
}

export function isElement(node: TreeNode, tag: string): boolean {
  return node.type === NODE.element && node.localName === tag && node.name === tag.toUpperCase()
}

class TreeReader {
  readonly nodes: TreeNode[] = []
  private readonly seen = new Set<object>()
  private readonly backendIds = new Set<number>()
  private readonly nodeIds = new Set<number>()
  private known = 1
  private work = 0
  private textUnits = 0

  visit(value: unknown, parent: TreeNode | undefined, edge: Edge, depth: number): void {
    must(this.known <= LIMITS.nodes && depth <= LIMITS.depth, 'tree-limit')
    must(isRecord(value) && !this.seen.has(value), 'tree-invalid')
    this.seen.add(value)
    const node = this.readNode(value, parent, edge)
    this.nodes.push(node)
    parent?.[edge].push(node)

    const isFrame = isElement(node, 'iframe') || isElement(node, 'frame')
    must(isFrame || value.contentDocument === undefined, 'tree-invalid')
    must(value.importedDocument === undefined, 'tree-invalid')
    // Nothing in a frame can be hit as the button. Nor is a template's content walked: it is never
    // shown, and the browser counts its children without listing them.
    if (isFrame) return
    const edges = this.readEdges(value, node)
    this.known += edges.reduce((sum, [, members]) => sum + members.length, 0)
    for (const [next, members] of edges) {
      for (const member of members) this.visit(member, node, next, depth + 1)
    }
  }

  /** Members that we don't know are passed over: every release of the browser may bring one. */
  private readNode(raw: RawNode, parent: TreeNode | undefined, edge: Edge): TreeNode {
    must(this.countKeys(raw) <= LIMITS.keys, 'tree-invalid')
    const { nodeType: type, backendNodeId, shadowRootType } = raw
    must(isWhole(type, 1, 12) && isNew(backendNodeId, this.backendIds), 'identity-invalid')
    must(![raw.nodeName, raw.localName, raw.nodeValue].includes(undefined), 'tree-invalid')
    const name = this.text(raw.nodeName, LIMITS.name)
    const localName = this.text(raw.localName, LIMITS.name)
    const value = this.text(raw.nodeValue)
    for (const key of OTHER_TEXTS) if (raw[key] !== undefined) this.text(raw[key])

    const isContainer = type === NODE.document || type === NODE.fragment
    must(value === '' || !(isContainer || type === NODE.element), 'tree-invalid')
    must(localName === '' || !isContainer, 'tree-invalid')
    const isShadowRoot = type === NODE.fragment && isShadowType(shadowRootType)
    must(shadowRootType === undefined || isShadowRoot, 'tree-invalid')

    const { nodeId, parentId } = raw
    must(nodeId === undefined || isNew(nodeId, this.nodeIds), 'identity-invalid')
    must(parentId === undefined || parentId === parent?.nodeId, 'identity-invalid')
    this.checkExtras(raw)
    const attributes = this.readAttributes(raw, name === localName.toUpperCase())
    const isDocument = type === NODE.document
    must(parent ? !isDocument : isDocument && name === '#document', 'document-invalid')

    const isLight = edge === 'children' && (parent?.isLight ?? true)
    const identity = { type, name, localName, value, backendNodeId, nodeId, shadowRootType }
    const below = { children: [], shadowRoots: [], pseudoElements: [] }
    return { ...identity, attributes, parent, isLight, ...below }
  }

  private checkExtras(raw: RawNode): void {
    must(isWhole(raw.childNodeCount ?? 0, 0, LIMITS.nodes), 'tree-invalid')
    for (const flag of FLAGS) must(typeof (raw[flag] ?? false) === 'boolean', 'tree-invalid')
    const slot = raw.assignedSlot === undefined ? [] : [raw.assignedSlot]
    for (const reference of [...slot, ...this.list(raw.distributedNodes, LIMITS.nodes)]) {
      must(isRecord(reference) && this.countKeys(reference) <= LIMITS.keys, 'tree-invalid')
      const { nodeType, backendNodeId, nodeName } = reference
      must(isWhole(nodeType, 1, 12) && isWhole(backendNodeId, 1), 'identity-invalid')
      this.text(nodeName)
    }
    for (const sheet of this.list(raw.adoptedStyleSheets, LIMITS.styleSheets)) this.text(sheet)
  }

  private readAttributes(raw: RawNode, isHtml: boolean): Map<string, string> {
    must(raw.attributes === undefined || raw.nodeType === NODE.element, 'tree-invalid')
    const flat = this.list(raw.attributes, LIMITS.attributes).map((text) => this.text(text))
    const attributes = new Map<string, string>()
    for (let index = 0; index < flat.length; index += 2) {
      const [name = '', value] = flat.slice(index, index + 2)
      must(
        value !== undefined && ATTRIBUTE_NAME.test(name) && !attributes.has(name),
        'tree-invalid',
      )
      must(!isHtml || name === name.toLowerCase(), 'tree-invalid')
      attributes.set(name, value)
    }
    return attributes
  }

  private readEdges(raw: RawNode, node: TreeNode): [Edge, unknown[]][] {
    const children = this.list(raw.children, LIMITS.nodes)
    // A tree that leaves children out could hide a second button.
    must((raw.childNodeCount ?? children.length) === children.length, 'tree-invalid')
    const shadowRoots = this.list(raw.shadowRoots, LIMITS.shadowRoots)
    must(shadowRoots.length === 0 || node.type === NODE.element, 'tree-invalid')
    return [
      ['children', children],
      ['shadowRoots', shadowRoots],
      ['pseudoElements', this.list(raw.pseudoElements, LIMITS.pseudoElements)],
    ]
  }

  private text(value: unknown, max = LIMITS.text): string {
    must(isWellFormedText(value, max), 'tree-limit')
    this.textUnits += value.length
    must(this.textUnits <= LIMITS.allTexts, 'tree-limit')
    return value
  }

  private list(value: unknown, max: number): unknown[] {
    if (value === undefined) return []
    must(Array.isArray(value), 'tree-invalid')
    this.spend(value.length + 1)
    return plainList(value, max) ?? refuse('tree-limit')
  }

  private countKeys(record: object): number {
    const { length } = Object.keys(record)
    this.spend(length)
    return length
  }

  private spend(units: number): void {
    this.work += units
    must(this.work <= LIMITS.work, 'tree-limit')
  }
}

function isNew(id: unknown, taken: Set<number>): id is number {
  if (!isWhole(id, 1) || taken.has(id)) return false
  taken.add(id)
  return true
}
