/** Proves that a native click at one point of the window would land on the publish button. */
import type { Protocol } from 'devtools-protocol'
import type { BrowserWindow } from 'electron'
import { isRecord } from '#bridge/shapes.ts'
import { completeTree, TREE_PART } from '../../../../publishing/window/document-tree.ts'
import type { ProtocolRecord } from '../../../kit/debugger-tap.ts'
import { ownValue, plainList } from '../../shared/plain-data.ts'
import { must, refuse } from '../../shared/refused.ts'
import { resolveXiaohongshuFinalPublishDomTarget } from './publish-target.ts'

const MAX_STYLE_ROWS = 1000
const MIN_SIDE = 2

export type Send = (method: string, params?: object) => Promise<ProtocolRecord>

export interface ProvedPoint {
  ready: true
  hostBackendNodeId: number
  buttonBackendNodeId: number
  /** In the window's pixels. */
  x: number
  y: number
}

/** Only reads. Refuses with what stands in the way. */
export async function provePoint(window: BrowserWindow, send: Send): Promise<ProvedPoint> {
  const root = (await send('DOM.getDocument', TREE_PART)).root as Protocol.DOM.Node
  await completeTree(root, async (part) => (await send('DOM.describeNode', part)).node as never)
  const target = resolveXiaohongshuFinalPublishDomTarget(root)
  if (!target.ready) refuse(target.reason)
  const { buttonNodeId, ...button } = target
  const { buttonBackendNodeId: backendNodeId } = button
  const nodeId = buttonNodeId ?? (await findNodeId(send, backendNodeId))
  must(nodeId, 'button-node-unconfirmed')

  await send('CSS.enable')
  mustBeStyledVisible(await send('CSS.getComputedStyleForNode', { nodeId }))
  const { xs, ys } = readQuad(await send('DOM.getBoxModel', { backendNodeId }))
  const zoom = window.webContents.getZoomFactor()
  const [width = 0, height = 0] = window.getContentSize()
  must(zoom > 0 && fits(xs, zoom, width) && fits(ys, zoom, height), 'button-outside-viewport')

  // The box is given in the viewport, but the hit test wants its point in the document.
  const { cssVisualViewport } = await send('Page.getLayoutMetrics')
  const hit = await send('DOM.getNodeForLocation', {
    x: Math.round(mean(xs) + Number(ownValue(cssVisualViewport, 'pageX'))),
    y: Math.round(mean(ys) + Number(ownValue(cssVisualViewport, 'pageY'))),
    includeUserAgentShadowDOM: true,
  })
  must(hit.backendNodeId === backendNodeId, 'button-obscured')
  return { ...button, x: Math.round(mean(xs) * zoom), y: Math.round(mean(ys) * zoom) }
}

/** Deep in the page the browser names a node so only when it is asked. */
async function findNodeId(send: Send, backendNodeId: number): Promise<unknown> {
  const asked = { backendNodeIds: [backendNodeId] }
  const { nodeIds } = await send('DOM.pushNodesByBackendIdsToFrontend', asked)
  return plainList(nodeIds, 1)?.[0]
}

function mustBeStyledVisible({ computedStyle }: ProtocolRecord): void {
  const rows = plainList(computedStyle, MAX_STYLE_ROWS)
  must(rows?.every(isRecord), 'button-style-unconfirmed')
  const valueOf = (name: string) => {
    const value = rows.find((row) => row.name === name)?.value
    return typeof value === 'string' ? value : refuse('button-hidden')
  }
  const isVisible =
    valueOf('display') !== 'none' &&
    !['hidden', 'collapse'].includes(valueOf('visibility')) &&
    valueOf('pointer-events') !== 'none' &&
    Number(valueOf('opacity')) > 0
  must(isVisible, 'button-hidden')
}

function readQuad({ model }: ProtocolRecord): { xs: number[]; ys: number[] } {
  const quad = plainList(ownValue(model, 'content'), 8)
  const isFinite = (value: unknown): value is number => Number.isFinite(value)
  must(quad?.length === 8 && quad.every(isFinite), 'button-box-unconfirmed')
  return {
    xs: quad.filter((_value, index) => index % 2 === 0),
    ys: quad.filter((_value, index) => index % 2 === 1),
  }
}

function fits(corners: number[], zoom: number, room: number): boolean {
  const start = Math.min(...corners)
  const end = Math.max(...corners)
  return start >= 0 && end * zoom < room && end - start >= MIN_SIDE
}

function mean(values: number[]): number {
  return values.reduce((sum, value) => sum + value, 0) / values.length
}
