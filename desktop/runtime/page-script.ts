import type { Protocol } from 'devtools-protocol'
import type { ProtocolSession } from './browser.ts'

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
    .catch(() => new Promise<never>(() => {}))
  const { result, exceptionDetails } = answer
  // The browser would keep the value for further questions until the document goes.
  const objectId = exceptionDetails?.exception?.objectId ?? result.objectId
  if (objectId) page.send('Runtime.releaseObject', { objectId }).catch(() => {})
  if (exceptionDetails) throw scriptError(exceptionDetails)
  if (result.subtype === 'error') return pageError(result)
  return readValue(result.deepSerializedValue as SerializedValue, new Map())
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

function pageError({
  className = 'Error',
  description = '',
}: Protocol.Runtime.RemoteObject): Error {
  const [headline = ''] = description.split('\n    at ', 1)
  const [, name = className, message = ''] = /^(\w+)(?:: (.*))?$/su.exec(headline) ?? []
  return Object.assign(new Error(message), { name, stack: description })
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
      throw new Error('This runtime brings no bytes or errors out of pages: answer them as text')
    default:
      // Functions, elements and other objects of the page.
      throw new Error('An object could not be cloned.')
  }
}
