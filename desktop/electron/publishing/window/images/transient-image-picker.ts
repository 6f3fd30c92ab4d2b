import type { Protocol } from 'devtools-protocol'
import observePickerClick from '../page/picker-click.page.ts?page'
import type { EditorDocument } from './editor-document.ts'

/** Watches one control for the file input that it clicks. */
export interface PickerCapture {
  /** Waits for a click that is still on its way, as long as the capture lives. */
  stop(): Promise<void>
  /** The backend id of the input, once stopped and when there was exactly one. */
  inputId(): Promise<number | undefined>
  /** Never fails. */
  release(): Promise<void>
}

/** Neither a path nor a byte of the image enters the page this way. */
export async function captureTransientImagePicker(
  document: EditorDocument,
  backendNodeId: number,
  lifetimeMs: number,
): Promise<PickerCapture> {
  const call = async (
    objectId: string,
    functionDeclaration: string,
    ...values: Protocol.Runtime.CallArgument[]
  ) => {
    const called = { objectId, functionDeclaration, arguments: values, awaitPromise: true }
    const { result, exceptionDetails } = await document.send('Runtime.callFunctionOn', called)
    if (exceptionDetails) throw new Error('picker observer unavailable')
    return result.objectId
  }
  const letGo = async (objectId: string): Promise<void> => {
    await document.send('Runtime.releaseObject', { objectId }).catch(() => {})
  }

  const root = (await document.send('DOM.resolveNode', { backendNodeId })).object.objectId
  if (!root) throw new Error('picker root unavailable')
  const observer = await call(
    root,
    observePickerClick,
    { objectId: root },
    { value: lifetimeMs },
  ).finally(() => letGo(root))
  if (!observer) throw new Error('picker observer unavailable')

  let release: Promise<void> | undefined
  return {
    async stop() {
      await call(observer, 'function () { return this.stopAfterClick() }')
    },
    async inputId() {
      const objectId = release
        ? undefined
        : await call(observer, 'function () { return this.input() }')
      if (!objectId) return undefined
      return (await document.describe({ objectId }).finally(() => letGo(objectId))).backendNodeId
    },
    release: () =>
      (release ??= call(observer, 'function () { this.stop() }')
        .catch(() => {})
        .then(() => letGo(observer))),
  }
}
