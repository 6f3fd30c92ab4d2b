/** Numbers by which the host recognises an editor's root and view, which themselves can't leave the page. */
export type Identify = (root: unknown, view: unknown) => { rootId: number; viewId: number }

interface EditorView {
  isDestroyed?: boolean
  state?: { doc?: unknown }
}

interface PreviewInput {
  key: string
  src: string
}

export type PreviewLoader = (
  command: string,
  root: Element,
  view: EditorView,
  editorDocument: unknown,
  inputs: readonly PreviewInput[],
) => object

interface Preview extends PreviewInput {
  /** The source as the browser resolves it. */
  address: string
  image: HTMLImageElement
  state: 'pending' | 'loaded' | 'failed'
}

interface Batch {
  root: Element
  view: EditorView
  editorDocument: unknown
  href: string
  previews: Preview[]
  invalid: boolean
}

const MAX_PREVIEWS = 20
const MAX_SIDE = 1_000_000

/**
 * Finds out whether the images of a draft can be shown, without scrolling the editor to them. A loader
 * has one batch in its life; once anything about the draft has changed, it answers "unbound" for good.
 */
export function createPreviewLoader(identify: Identify): PreviewLoader {
  let batch: Batch | undefined
  return (command, root, view, editorDocument, inputs) => {
    const unbound = { bound: false, images: [] }
    if (!Array.isArray(inputs) || inputs.length === 0 || inputs.length > MAX_PREVIEWS)
      return unbound
    const editor = { root, view, editorDocument, href: location.href }
    if (command === 'source-previews-begin' && !batch) {
      batch = { ...editor, previews: inputs.map(loadPreview), invalid: false }
    } else if (command !== 'source-previews-state' || !batch) {
      return unbound
    }
    batch.invalid ||= !isCurrent(batch, editor, inputs)
    return batch.invalid ? unbound : { bound: true, ...identify(root, view), ...progress(batch) }
  }
}

function loadPreview({ key, src }: PreviewInput): Preview {
  const address = new URL(src, document.baseURI).href
  const preview: Preview = { key, src, address, image: new Image(), state: 'pending' }
  preview.image.addEventListener('load', () => {
    if (preview.state !== 'failed') preview.state = isDecoded(preview) ? 'loaded' : 'failed'
  })
  preview.image.addEventListener('error', () => (preview.state = 'failed'))
  preview.image.src = address
  return preview
}

function isDecoded({ image, address }: Preview): boolean {
  return (
    image.complete &&
    image.src === address &&
    image.currentSrc === address &&
    !image.srcset &&
    !image.isConnected &&
    [image.naturalWidth, image.naturalHeight].every((side) => side > 0 && side <= MAX_SIDE)
  )
}

function isCurrent(
  batch: Batch,
  { root, view, editorDocument, href }: Omit<Batch, 'previews' | 'invalid'>,
  inputs: readonly PreviewInput[],
): boolean {
  return (
    root === batch.root &&
    view === batch.view &&
    editorDocument === batch.editorDocument &&
    href === batch.href &&
    document.contains(root) &&
    !view.isDestroyed &&
    view.state?.doc === editorDocument &&
    inputs.length === batch.previews.length &&
    batch.previews.every(
      (preview, index) =>
        preview.key === inputs[index]?.key &&
        preview.src === inputs[index].src &&
        (preview.state !== 'loaded' || isDecoded(preview)),
    )
  )
}

function progress({ previews }: Batch): object {
  const count = (state: Preview['state']) => previews.filter((one) => one.state === state).length
  return {
    imageKeys: previews.map(({ key }) => key),
    ready: true,
    complete: count('loaded') === previews.length,
    expectedCount: previews.length,
    loadedCount: count('loaded'),
    pendingCount: count('pending'),
    failedCount: count('failed'),
    allowPublish: false,
  }
}
