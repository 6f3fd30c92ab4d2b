import type { Protocol } from 'devtools-protocol'
import type { ProtocolSession } from '../chromium/browser.ts'
import { codec, createCodec } from './page-codec.ts'

export interface PageScript {
  code: string
  userGesture?: boolean
  /** Where it runs, unless in the world of the page's own scripts. */
  contextId?: number
}

/**
 * Runs a script and answers what it ends with. As in Electron, nothing ever comes back from a
 * document that went away meanwhile: a host that did not set itself a limit waits for ever.
 */
export async function runScript(page: ProtocolSession, script: PageScript): Promise<unknown> {
  const answer = await page
    .send('Runtime.evaluate', {
      expression: script.code,
      userGesture: script.userGesture,
      contextId: script.contextId,
      awaitPromise: true,
      serializationOptions: {
        serialization: 'deep',
        // Elements cannot leave the page anyway.
        additionalParameters: { maxNodeDepth: 0 },
      },
    })
    .catch(neverSettles)
  const { result, exceptionDetails } = answer
  const objectId = exceptionDetails?.exception?.objectId ?? result.objectId
  try {
    if (exceptionDetails) throw scriptError(exceptionDetails)
    if (result.subtype === 'error') return pageError(result)
    return readValue(result.deepSerializedValue as SerializedValue, new Map())
  } catch (error) {
    if (!(error instanceof ContentWithheld)) throw error
    return await fetchWhole(page, objectId)
  } finally {
    // The browser would keep the value for further questions until the document goes.
    if (objectId) page.send('Runtime.releaseObject', { objectId }).catch(() => {})
  }
}

/** What a host gets from a document that has gone. */
export const neverSettles = (): Promise<never> => new Promise(() => {})

/** Of bytes and errors inside of a value the browser tells only that they are there. */
class ContentWithheld extends Error {}

const ENCODE_IN_PAGE = `function () {
  return (${createCodec.toString()})({ encode: (bytes) => bytes.toBase64() }).encode(this)
}`

async function fetchWhole(page: ProtocolSession, objectId: string | undefined): Promise<unknown> {
  const { result, exceptionDetails } = await page
    .send('Runtime.callFunctionOn', { objectId, functionDeclaration: ENCODE_IN_PAGE })
    .catch(neverSettles)
  if (exceptionDetails) throw new Error('An object could not be cloned.')
  return codec.decode(result.value as string)
}

/** What a script threw at once stays in the page's console; what its promise threw comes over. */
function scriptError({ text, exception }: Protocol.Runtime.ExceptionDetails): unknown {
  if (!text.startsWith('Uncaught (in promise)')) {
    return new Error(
      'Script failed to execute, this normally means an error was thrown. Check the renderer console for the error.',
    )
  }
  if (exception?.subtype === 'error') return pageError(exception)
  return exception?.objectId ? new Error(exception.description) : exception?.value
}

/** Only the message of an error leaves a page, not its kind. */
function pageError({ description = '' }: Protocol.Runtime.RemoteObject): Error {
  const [headline = ''] = description.split('\n    at ', 1)
  return new Error(/^\w+: (.*)$/su.exec(headline)?.[1] ?? '')
}

interface SerializedValue {
  type: string
  value?: unknown
  /** Stands on objects that occur more than once; the later ones have no value. */
  weakLocalObjectReference?: number
}

function readValue(
  { type, value, weakLocalObjectReference: reference = -1 }: SerializedValue,
  seen: Map<number, unknown>,
): unknown {
  const read = (member: unknown): unknown => readValue(member as SerializedValue, seen)
  const remember = <T>(object: T): T => {
    if (reference >= 0) seen.set(reference, object)
    return object
  }
  if (seen.has(reference)) return seen.get(reference)
  switch (type) {
    case 'undefined':
      return undefined
    case 'null':
      return null
    case 'string':
    case 'boolean':
      return value
    case 'number':
      return Number(value)
    case 'bigint':
      return BigInt(value as string)
    case 'date':
      return new Date(value as string)
    case 'regexp': {
      const { pattern, flags } = value as { pattern: string; flags?: string }
      return new RegExp(pattern, flags)
    }
    case 'array': {
      const array = remember<unknown[]>([])
      for (const member of value as unknown[]) array.push(read(member))
      return array
    }
    case 'object': {
      const object = remember<Record<string, unknown>>({})
      for (const [name, member] of value as [string, unknown][]) {
        // An assignment would let the page choose the prototype.
        const property = {
          value: read(member),
          writable: true,
          enumerable: true,
          configurable: true,
        }
        Object.defineProperty(object, name, property)
      }
      return object
    }
    case 'map': {
      const map = remember(new Map<unknown, unknown>())
      for (const [key, member] of value as [unknown, unknown][]) {
        map.set(typeof key === 'string' ? key : read(key), read(member))
      }
      return map
    }
    case 'set': {
      const set = remember(new Set<unknown>())
      for (const member of value as unknown[]) set.add(read(member))
      return set
    }
    case 'typedarray':
    case 'arraybuffer':
    case 'error':
      throw new ContentWithheld()
    case 'platformobject':
      // All that a `DOMRect` and its like tell lies on their prototypes, which stay behind.
      return {}
    default:
      // Functions, elements and windows.
      throw new Error('An object could not be cloned.')
  }
}
