import { once } from 'node:events'
import { request as httpRequest } from 'node:http'
import { isIPv4, type Socket } from 'node:net'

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

const SOCKS = { version: 5, noLogin: 0, connect: 1, ipv4: 1, name: 3, ipv6: 4 } as const
const ADDRESS_LENGTHS = new Map<number | undefined, number>([
  [SOCKS.ipv4, 4],
  [SOCKS.ipv6, 16],
])

/** The same over a connection to a SOCKS proxy, which finds the host itself. */
export async function tunnelThroughSocks(
  socket: Socket,
  destination: Destination,
  signal: AbortSignal,
): Promise<Socket> {
  const end = () => void socket.destroy()
  signal.addEventListener('abort', end)
  try {
    await askSocks(socket, destination)
    return socket
  } catch (error) {
    end()
    throw error
  } finally {
    signal.removeEventListener('abort', end)
  }
}

async function askSocks(socket: Socket, { host, port }: Destination): Promise<void> {
  socket.write(Buffer.from([SOCKS.version, 1, SOCKS.noLogin]))
  const [version, method] = await readBytes(socket, 2)
  if (version !== SOCKS.version || method !== SOCKS.noLogin) {
    throw new Error('the proxy wants a login')
  }
  const address = isIPv4(host)
    ? [SOCKS.ipv4, ...host.split('.').map(Number)]
    : [SOCKS.name, Buffer.byteLength(host), ...Buffer.from(host)]
  const place = [...address, Math.floor(port / 256), port % 256]
  socket.write(Buffer.from([SOCKS.version, SOCKS.connect, 0, ...place]))
  const [, refusal, , kind] = await readBytes(socket, 4)
  if (refusal !== 0) throw new Error(`the proxy refused with code ${refusal}`)
  // From where the proxy connects, which nobody needs to know.
  const [nameLength = 0] = kind === SOCKS.name ? await readBytes(socket, 1) : []
  await readBytes(socket, (ADDRESS_LENGTHS.get(kind) ?? nameLength) + 2)
}

async function readBytes(socket: Socket, count: number): Promise<Buffer> {
  for (;;) {
    const bytes = socket.read(count) as Buffer | null
    if (bytes?.length === count) return bytes
    if (bytes || socket.readableEnded || socket.destroyed) throw new Error('the proxy hung up')
    await Promise.race([once(socket, 'readable'), once(socket, 'close')])
  }
}
