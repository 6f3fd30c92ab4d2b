import type { Protocol } from 'devtools-protocol'
import type { ProtocolMapping } from 'devtools-protocol/types/protocol-mapping.js'
import type { Debugger } from 'electron'
import { isWhole } from '#bridge/shapes.ts'
import { completeTree, TREE_PART } from '../document-tree.ts'
import { KeyedChain } from '../../../core/keyed-chain.ts'
import { parseSecureAddress } from '../../../core/outside-address.ts'
import { bounded, UploadFault } from './upload-fault.ts'

type Commands = ProtocolMapping.Commands
type Node = Protocol.DOM.Node

/** Tells one document from any other that the window shows before or after it. */
export interface DocumentIdentity {
  frameId: string
  loaderId: string
  address: string
  backendNodeId: number
}

export interface EditorDocumentOptions {
  client: Pick<Debugger, 'sendCommand'>
  commandHosts: readonly string[]
  commandTimeoutMs: number
  /** Aborts when the page has gone. */
  signal: AbortSignal
}

/** The document as the browser itself describes it, which no script of the page can falsify. */
export class EditorDocument {
  private readonly options: EditorDocumentOptions
  private readonly batches = new KeyedChain()

  constructor(options: EditorDocumentOptions) {
    this.options = options
  }

  async send<Method extends keyof Commands>(
    method: Method,
    params?: Commands[Method]['paramsType'][0],
  ): Promise<Commands[Method]['returnType']> {
    const { client, commandTimeoutMs, signal } = this.options
    return bounded(commandTimeoutMs, signal, client.sendCommand(method, params ?? {}))
  }

  /** Reading the identity ends the node ids of all earlier queries, so no two such reads may overlap. */
  batch<T>(work: () => Promise<T>): Promise<T> {
    return this.batches.run('document', work)
  }

  /** Only inside a batch. `nodeId` serves the queries of that batch. */
  async readIdentity(): Promise<{ identity: DocumentIdentity; nodeId: number }> {
    const { frameTree } = await this.send('Page.getFrameTree')
    const { id: frameId, loaderId, url, urlFragment = '' } = frameTree.frame
    const host = parseSecureAddress(url)?.hostname ?? ''
    if (!frameId || !loaderId || !this.options.commandHosts.includes(host)) {
      throw new UploadFault('document-changed')
    }
    const { backendNodeId, nodeId } = (await this.send('DOM.getDocument', { depth: 0 })).root
    if (!isWhole(backendNodeId, 1) || !isWhole(nodeId, 1)) throw new UploadFault('document-changed')
    return { identity: { frameId, loaderId, address: url + urlFragment, backendNodeId }, nodeId }
  }

  /** Searches neither shadow trees nor frames. */
  async query(nodeId: number, selector: string): Promise<number[]> {
    return (await this.send('DOM.querySelectorAll', { nodeId, selector })).nodeIds
  }

  async describe(which: Protocol.DOM.DescribeNodeRequest): Promise<Node> {
    return (await this.send('DOM.describeNode', which)).node
  }

  /** The file inputs at and below a node, those in shadow trees included and those in frames not. */
  async fileInputsBelow(backendNodeId: number): Promise<Node[]> {
    const inputs: Node[] = []
    const root = await this.describe({ backendNodeId, ...TREE_PART })
    await completeTree(root, (part) => this.describe(part))
    const pending = [root]
    for (let node = pending.pop(); node; node = pending.pop()) {
      if (isFileInput(node)) inputs.push(node)
      for (const child of [...(node.children ?? []), ...(node.shadowRoots ?? [])])
        pending.push(child)
    }
    return inputs
  }
}

export function isImageInput(node: Node): boolean {
  const accept = attribute(node, 'accept')
  return (
    isFileInput(node) &&
    attribute(node, 'disabled') === undefined &&
    (!accept || /image|\.(?:png|jpe?g|webp|gif)/iu.test(accept))
  )
}

export function attribute({ attributes = [] }: Node, name: string): string | undefined {
  // Names and values take turns in one list.
  const index = attributes.findIndex((entry, place) => place % 2 === 0 && entry === name)
  return index < 0 ? undefined : attributes[index + 1]
}

function isFileInput(node: Node): boolean {
  return node.localName === 'input' && attribute(node, 'type')?.toLowerCase() === 'file'
}
