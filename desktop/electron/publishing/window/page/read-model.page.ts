import type { PageCommandEnvelope } from '../command-contract.ts'
import { isLate } from './host-marks.ts'
import { exceptionName } from './page-functions.ts'
import { createPreviewLoader, type Identify, type PreviewLoader } from './preview-loader.ts'

type ModelFunction = (command: string, identify: Identify, loadPreviews: PreviewLoader) => unknown

interface ModelRead {
  name: string
  deadline: number
  key: string
  /** The host has installed a reader under this key before. */
  reuse: boolean
}

/**
 * Reads the editor's model in the page's own world. The reader stays on the document, because it must
 * recognise the same editor and the same previews from one read to the next.
 */
export default async function readModel(
  { name, deadline, key, reuse }: ModelRead,
  modelFunction: ModelFunction,
): Promise<PageCommandEnvelope> {
  if (isLate(deadline)) return { expired: true }
  // What the host didn't put there is the page's, and is never called.
  if (Object.hasOwn(document, key) !== reuse) return { exception: 'TypeError' }
  if (!reuse) Object.defineProperty(document, key, { value: createReader(modelFunction) })

  const { value: reader, writable, configurable } = Object.getOwnPropertyDescriptor(document, key)!
  if (typeof reader !== 'function' || writable || configurable) return { exception: 'TypeError' }
  try {
    return { value: await reader(name), modelReaderReady: true }
  } catch (error) {
    return { exception: exceptionName(error), modelReaderReady: true }
  }
}

function createReader(modelFunction: ModelFunction): (command: string) => unknown {
  const ids = new WeakMap<object, number>()
  let lastId = 0
  const idOf = (part: unknown): number => {
    if (typeof part !== 'object' || part === null)
      throw new TypeError('Only objects have an identity')
    if (!ids.has(part)) ids.set(part, (lastId += 1))
    return ids.get(part)!
  }
  const identify: Identify = (root, view) => ({ rootId: idOf(root), viewId: idOf(view) })
  const loadPreviews = createPreviewLoader(identify)
  return (command) => modelFunction(command, identify, loadPreviews)
}
