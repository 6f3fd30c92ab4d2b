/** The editor's own document, read beside the page that it has drawn. Nothing here writes. */
import { all, only } from '../../../../../page/elements.ts'
import { allVisible } from '../../../../../page/visibility.ts'
import { CONTENT_IMAGES, isLoaded, sourceOf } from '../../../../kit/page/images.ts'
import { assetKey, isLocalSource } from '../../../shared/asset-key.ts'
import { EDITOR_BODY, IMAGE_BLOCK } from '../../../shared/page/editor-selectors.ts'
import { textBefore } from '../../../shared/page/text-before.ts'
import type { ReadRow } from '../../source-commands.ts'

/**
 * A document of exactly 5000 nodes still passes; the next node makes walk give up, and
 * findEditorModel then reports no model at all rather than a part of one.
 */
const MAX_NODES = 5000
const MAX_TEXT_LENGTH = 100_000

interface ModelNode {
  type: { name: string }
  isText?: boolean
  text?: unknown
  attrs?: { imgs?: unknown }
  descendants(visit: (node: ModelNode, position: number) => boolean): void
}

interface EditorView {
  isDestroyed?: boolean
  dom: unknown
  docView?: { dom: unknown }
  state: { doc: ModelNode }
  nodeDOM(position: number): unknown
}

type EditorRoot = HTMLElement & { editor?: { view?: EditorView } }
type ImageBlock = HTMLElement & {
  pmViewDesc?: { dom: unknown; posBefore: unknown; node?: ModelNode }
}

export interface ModelImage {
  node: ModelNode
  position: number
  /** The model's text before it. */
  prefix: string
}

/**
 * images come in document order and blocks in page order, so blocks[i] is expected to draw
 * images[i]. Equal counts alone do not prove that pairing; readImage checks it for each index.
 */
export interface EditorModel {
  root: EditorRoot
  view: EditorView
  doc: ModelNode
  text: string
  images: ModelImage[]
  /** One for each of the images. */
  blocks: ImageBlock[]
}

/**
 * The result holds live objects, not copies. They describe the editor only as long as isCurrent
 * still holds for the same root, view and doc.
 */
export function findEditorModel(): EditorModel | undefined {
  const root = only(allVisible<EditorRoot>(document, EDITOR_BODY))
  const view = root?.editor?.view
  if (!root || !view) return undefined
  const { doc } = view.state
  // The currency check comes before the walk, so that no time is spent on a stale document. An
  // empty document still passes, because walk then returns an object with empty text and no
  // images.
  const content = doc.type.name === 'doc' && isCurrent({ root, view, doc }) && walk(doc)
  if (!content) return undefined
  const blocks = all(root, IMAGE_BLOCK)
  // The model's images, the drawn images and the blocks must be equal in number. While the editor
  // is halfway through a redraw, say two nodes but one block, there is no model to read.
  const isDrawn = [content.images, all(root, CONTENT_IMAGES)].every(
    ({ length }) => length === blocks.length,
  )
  return isDrawn ? { root, view, doc, ...content, blocks } : undefined
}

/** The page's own code runs while its objects are read, and may replace any of them. */
export function isCurrent({
  root,
  view,
  doc,
}: Pick<EditorModel, 'root' | 'view' | 'doc'>): boolean {
  return (
    root.isConnected &&
    root.editor?.view === view &&
    !view.isDestroyed &&
    view.dom === root &&
    view.docView?.dom === root &&
    view.state.doc === doc
  )
}

/** Undefined unless the block is the editor's own drawing of this node. `address` may be signed. */
export function readImage(
  { root, view, blocks }: EditorModel,
  { node, position, prefix }: ModelImage,
  index: number,
  rule: 'model' | 'preview',
): { row: ReadRow; address: string } | undefined {
  const block = blocks[index]
  const drawn = block?.pmViewDesc
  // The link is checked from both sides: the view must name this block for the position, and the
  // block's own description must name the same element and position. A missing block, as for an
  // index out of range, ends here too.
  if (!drawn || view.nodeDOM(position) !== block || drawn.dom !== block) return undefined
  if (drawn.posBefore !== position || drawn.node?.type.name !== 'image') return undefined
  const image = only(all<HTMLImageElement>(block, 'img'))
  const records = node.attrs?.imgs
  const record = Array.isArray(records) ? only<Record<string, unknown>>(records) : undefined
  if (!image || !record) return undefined

  // A record without a text address goes on as an empty one, and the key !== '' test below keeps
  // it from counting as canonical.
  const address = typeof record.src === 'string' ? record.src : ''
  const key = assetKey(address, rule)
  const row: ReadRow = {
    index,
    position,
    ready: true,
    ...classify(sourceOf(image), rule),
    key,
    previewExactCanonical: key !== '' && key === address,
    complete: record.percent === 100 || record.percent === '100',
    prefixMatches: textBefore(root, image) === prefix,
    decoded: isLoaded(image) && image.naturalHeight > 0,
    direct: !image.hasAttribute('srcset') && sourceOf(image) === image.src,
  }
  // The address travels beside the row, not in it, so that a caller can pass the row on without a
  // signature.
  return { row, address }
}

/**
 * A local source is kept whole, while a hosted one is reduced to its asset key. An address that
 * yields no key is 'other'.
 */
function classify(shown: string, rule: 'model' | 'preview'): Pick<ReadRow, 'source' | 'kind'> {
  if (isLocalSource(shown)) return { source: shown, kind: 'local' }
  const source = assetKey(shown, rule)
  return { source, kind: source ? 'hosted' : 'other' }
}

/** Undefined for a document beyond the bounds. */
function walk(doc: ModelNode): Pick<EditorModel, 'text' | 'images'> | undefined {
  const images: ModelImage[] = []
  let text = ''
  let visited = 0
  let isExcessive = false
  doc.descendants((node, position) => {
    visited += 1
    isExcessive ||= visited > MAX_NODES
    // Returning false only keeps the walk out of this node's children; its siblings are still
    // visited. The flag therefore has to stay set and be tested before anything is collected.
    if (isExcessive) return false
    if (node.type.name === 'image') {
      // The prefix is the text gathered so far: after the text nodes "ab" and "c", an image gets
      // "abc".
      images.push({ node, position, prefix: text })
      return false
    }
    if (!node.isText) return true
    if (typeof node.text === 'string') text += node.text
    // The flag is known to be false here, so the plain assignment loses nothing. Text that is not
    // a string counts as excess, since every later prefix would be wrong.
    isExcessive = typeof node.text !== 'string' || text.length > MAX_TEXT_LENGTH
    return false
  })
  return isExcessive ? undefined : { text, images }
}
