import { request as httpRequest, type ClientRequest, type RequestOptions } from 'node:http'
import { request as httpsRequest } from 'node:https'
import type { Socket } from 'node:net'
import {
  lateConnection,
  openSystemConnection,
  type OpenConnection,
} from '../../core/system-connection.ts'

export type OpenRequest = (url: URL, options: RequestOptions) => ClientRequest

/**
 * The one request of the host that goes through Node: the browser's network stack either holds a
 * whole body in memory or sends it without the length that the storage has signed.
 */
export const openVideoRequest: OpenRequest = (url, options) =>
  requestOver(openSystemConnection, url, options)

export function requestOver(
  openConnection: OpenConnection,
  url: URL,
  { timeout = 0, ...options }: RequestOptions,
): ClientRequest {
  const open = url.protocol === 'http:' ? httpRequest : httpsRequest
  const createConnection = lateConnection(async () => readingOn(await openConnection(url)))
  const request = open(url, { ...options, createConnection })
  return request.setTimeout(timeout)
}

type Done = (error?: Error | null) => void
type Write = (...args: unknown[]) => void

/**
 * Who refuses a video early answers and closes the line, often before the answer has been read. Node would
 * drop it then with the first write that fails. On this socket such a write only ends the writing.
 */
function readingOn(socket: Socket): Socket {
  let isBroken = false
  const tolerate = (write: Write): Write => {
    return (...args) => {
      const done = args.pop() as Done
      if (isBroken) return
      const finish: Done = (error) => {
        isBroken ||= Boolean(error)
        if (!error) done()
      }
      write.call(socket, ...args, finish)
    }
  }
  const { _write: write, _writev: writeMany } = socket as unknown as Record<string, Write>
  return Object.assign(socket, {
    _write: tolerate(write!),
    ...(writeMany && { _writev: tolerate(writeMany) }),
  })
}
