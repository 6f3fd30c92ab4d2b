import { once } from 'node:events'
import { createServer, request } from 'node:http'
import {
  connect,
  createServer as listenForSocks,
  type AddressInfo,
  type Server,
  type Socket,
} from 'node:net'
import { sleep } from './timers.ts'

export interface TestProxy {
  /** As `resolveProxy` names it. */
  name: string
  /** Where it was asked to connect to. */
  asked: string[]
  close: () => void
}

/** A web proxy that reaches one local port, by whatever name it is asked for. */
export async function startWebProxy(port: number): Promise<TestProxy> {
  const asked: string[] = []
  const server = createServer((asking, answer) => {
    const { pathname, search } = new URL(asking.url ?? '')
    const { method, headers } = asking
    const forwarded = request({ port, method, path: pathname + search, headers }, (reply) => {
      answer.writeHead(reply.statusCode ?? 502, reply.headers)
      reply.pipe(answer)
    })
    asking.pipe(forwarded).on('error', () => answer.destroy())
  })
  server.on('connect', ({ url = '' }, client, early) => {
    asked.push(url)
    const target = connect(port, '127.0.0.1', () => {
      client.write('HTTP/1.1 200 Connection established\r\n\r\n')
      target.write(early)
      client.pipe(target).pipe(client)
    })
    client.on('error', () => target.destroy())
    target.on('error', () => client.destroy())
  })
  return started('PROXY', server, asked)
}

/** The same as a SOCKS proxy. It answers byte for byte, and takes each message to come in one piece. */
export async function startSocksProxy(port: number): Promise<TestProxy> {
  const asked: string[] = []
  const server = listenForSocks((client) => {
    client.on('error', () => {})
    client.once('data', () => {
      void writeSlowly(client, [5, 0])
      client.once('data', (order: Buffer) => {
        const [, , , kind, length = 0] = order
        const host =
          kind === 1 ? order.subarray(4, 8).join('.') : order.toString('utf8', 5, 5 + length)
        asked.push(`${host}:${order.readUInt16BE(order.length - 2)}`)
        const target = connect(port, '127.0.0.1', () => {
          client.pipe(target)
          const granted = writeSlowly(client, [5, 0, 0, 1, 127, 0, 0, 1, 0, 0])
          void granted.then(() => target.pipe(client))
        })
        target.on('error', () => client.destroy())
      })
    })
  })
  return started('SOCKS5', server, asked)
}

async function writeSlowly(client: Socket, bytes: readonly number[]): Promise<void> {
  client.setNoDelay()
  for (const byte of bytes) {
    client.write(Buffer.from([byte]))
    await sleep(5)
  }
}

async function started(kind: string, server: Server, asked: string[]): Promise<TestProxy> {
  server.listen(0, '127.0.0.1')
  await once(server, 'listening')
  const { port } = server.address() as AddressInfo
  return { name: `${kind} 127.0.0.1:${port}`, asked, close: () => void server.close() }
}
