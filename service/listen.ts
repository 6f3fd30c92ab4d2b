import { createServer, type Server } from 'node:http'
import type { AddressInfo } from 'node:net'
import { getRequestListener, type HttpBindings } from '@hono/node-server'
import { WebSocketServer } from 'ws'
import type { DemoService } from './app.ts'
import { ConnectionLost } from './faults.ts'

export interface ListeningService {
  /** Such as `http://127.0.0.1:8787`. */
  origin: string
  close: () => Promise<void>
}

/** Answers for the service on this computer, control channel included. Port 0 takes a free one. */
export async function listen(service: DemoService, port = 0): Promise<ListeningService> {
  const answer = requestListener(service)
  const server = createServer((request, response) => void answer(request, response))
  const sockets = attachControlChannel(server, service)
  await new Promise<void>((resolve, reject) => {
    server.once('error', reject)
    server.listen(port, '127.0.0.1', resolve)
  })
  return {
    origin: `http://127.0.0.1:${(server.address() as AddressInfo).port}`,
    close: async () => {
      for (const socket of sockets.clients) socket.terminate()
      server.closeAllConnections()
      await new Promise((resolve) => {
        server.close(resolve)
      })
    },
  }
}

/** The service as a handler of Node's HTTP servers. */
export function requestListener(service: DemoService) {
  return getRequestListener(
    async (request, env) => {
      try {
        return await service.fetch(request)
      } catch (error) {
        if (!(error instanceof ConnectionLost) && !request.signal.aborted) throw error
        const { incoming } = env as HttpBindings
        incoming.socket.destroy()
        return new Response(null)
      }
    },
    // A test or a development server in the same process keeps its own Request and Response.
    { overrideGlobalObjects: false },
  )
}

function attachControlChannel(server: Server, service: DemoService): WebSocketServer {
  const sockets = new WebSocketServer({ noServer: true })
  server.on('upgrade', (request, stream, head) => {
    if (request.url !== '/api/desktop/control') {
      stream.end('HTTP/1.1 404 Not Found\r\n\r\n')
      return
    }
    sockets.handleUpgrade(request, stream, head, (socket) => {
      const { receive, closed } = service.control.open(socket)
      socket.on('message', (data) => receive((data as Buffer).toString()))
      socket.on('close', closed)
    })
  })
  return sockets
}
