import { request as httpRequest } from 'node:http'
import type { Socket } from 'node:net'
import { SocksClient } from 'socks'

/** Where a connection is to lead. */
export interface Destination {
  host: string
  port: number
}

/** Has the web proxy at the other end of a connection connect on. */
export async function tunnelThroughWebProxy(
  connection: Socket,
  { host, port }: Destination,
  signal: AbortSignal,
): Promise<Socket> {
  const authority = `${host.includes(':') ? `[${host}]` : host}:${port}`
  const request = httpRequest({
    method: 'CONNECT',
    path: authority,
    headers: { Host: authority },
    createConnection: () => connection,
    signal,
  })
  return new Promise((resolve, reject) => {
    request.on('connect', ({ statusCode }, socket, early) => {
      // Until its user listens, an error would end the host.
      socket.on('error', () => {})
      if (statusCode !== 200) {
        socket.destroy()
        reject(new Error(`the proxy refused with status ${statusCode}`))
        return
      }
      if (early.length > 0) socket.unshift(early)
      resolve(socket)
    })
    request.on('response', ({ statusCode }) => {
      request.destroy(new Error(`the proxy answered with status ${statusCode}`))
    })
    request.on('error', reject)
    request.end()
  })
}

/** The same over a connection to a SOCKS proxy, which finds the host itself. */
export async function tunnelThroughSocks(
  connection: Socket,
  destination: Destination,
  signal: AbortSignal,
): Promise<Socket> {
  const end = () => void connection.destroy()
  signal.addEventListener('abort', end)
  try {
    const { socket } = await SocksClient.createConnection({
      command: 'connect',
      proxy: { host: destination.host, port: destination.port, type: 5 },
      destination,
      // The proxy's own address isn't looked at then.
      existing_socket: connection,
    })
    return socket
  } finally {
    signal.removeEventListener('abort', end)
  }
}
