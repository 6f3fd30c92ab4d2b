import { once } from 'node:events'
import { createServer } from 'node:http'
import { connect, createServer as listenForSocks, type AddressInfo, type Server } from 'node:net'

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
  const server = createServer()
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

/** The same as a SOCKS proxy. It takes each of its two messages to come in one piece. */
export async function startSocksProxy(port: number): Promise<TestProxy> {
  const asked: string[] = []
  const server = listenForSocks((client) => {
    client.on('error', () => {})
    client.once('data', () => {
      client.write(Buffer.from([5, 0]))
      client.once('data', (order: Buffer) => {
        const [length = 0] = order.subarray(4)
        asked.push(`${order.subarray(5, 5 + length).toString()}:${order.readUInt16BE(5 + length)}`)
        const target = connect(port, '127.0.0.1', () => {
          client.write(Buffer.from([5, 0, 0, 1, 127, 0, 0, 1, 0, 0]))
          client.pipe(target).pipe(client)
        })
        target.on('error', () => client.destroy())
      })
    })
  })
  return started('SOCKS5', server, asked)
}

async function started(kind: string, server: Server, asked: string[]): Promise<TestProxy> {
  server.listen(0, '127.0.0.1')
  await once(server, 'listening')
  const { port } = server.address() as AddressInfo
  return { name: `${kind} 127.0.0.1:${port}`, asked, close: () => void server.close() }
}
