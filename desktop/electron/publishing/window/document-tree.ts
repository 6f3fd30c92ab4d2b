import type { Protocol } from 'devtools-protocol'

type Node = Protocol.DOM.Node

/**
 * How much of a document's tree may be asked for at once. The runtime drops every answer of 200 levels,
 * without a word, and an element takes two.
 */
export const TREE_PART = { depth: 60, pierce: true } as const

/** Reads what lies deeper in a tree than its first part. Frames and templates stay as they are. */
export async function completeTree(
  root: Node,
  describe: (part: Protocol.DOM.DescribeNodeRequest) => Promise<Node>,
): Promise<void> {
  const pending: Partial<Node>[] = [root]
  for (let node = pending.pop(); node; node = pending.pop()) {
    // A part read later has no such ids.
    if (!node.nodeId) delete node.nodeId
    if (!node.parentId) delete node.parentId
    const { backendNodeId, childNodeCount } = node
    if (childNodeCount && !node.children) {
      node.children = (await describe({ backendNodeId, ...TREE_PART })).children
    }
    pending.push(...(node.children ?? []), ...(node.shadowRoots ?? []))
  }
}
