/*
 * Gives the point for a native click on a numbered element.
 */
import { resolveHitPoint, type HitPoint } from './hit-point.ts'
import { findNode } from './marked-nodes.ts'

export default function aiAssistResolveHitPoint(nodeId: number): HitPoint {
  return resolveHitPoint(findNode(nodeId))
}
