import { createServer } from 'node:https'
import type { AddressInfo, Socket } from 'node:net'
import { getRequestListener, type HttpBindings } from '@hono/node-server'
import { RESPONSE_ALREADY_SENT } from '@hono/node-server/utils/response'
import { captchaService } from './kit/captcha.ts'
import { certificate } from './kit/certificate.ts'
import { withClutter, type Clutter } from './kit/clutter.ts'
import { answerScript } from './kit/page-scripts.ts'
import { RequestLog } from './kit/request-log.ts'
import { SiteFaults } from './kit/site-faults.ts'
import { AnswerLost, ConnectionEnded, ConnectionReset, type Site } from './kit/site.ts'

export type { Site }

export interface RunningSites {
  /** Lead a browser and the client's own requests to the stand-ins; all other hosts are unknown. */
  switches: readonly string[]
  faults: SiteFaults
  /** What all pages are full of from now on. */
  clutter: Set<Clutter>
  requests: RequestLog
  close: () => Promise<void>
}

/**
 * One server answers for all sites. Their addresses stay the real ones, default port included. Of
 * two sites that name one host, the later one has it.
 */
export async function startSites(
  sites: readonly Site[],
  { logged = true } = {},
): Promise<RunningSites> {
  const byHost = new Map(
    [captchaService, ...sites]
      .map(withScripts)
      .flatMap((site) => site.hosts.map((host) => [host, site] as const)),
  )
  const faults = new SiteFaults()
  const clutter = new Set<Clutter>()
  const requests = new RequestLog()
  const answer = getRequestListener(
    async (request, env) => {
      try {
        if (logged) await requests.add(request)
        const site = byHost.get(new URL(request.url).hostname)
        if (!site) return new Response('No such site', { status: 404 })
        return await withClutter(await faults.answer(request, site), clutter)
      } catch (error) {
        const bindings = env as HttpBindings
        if (error instanceof ConnectionReset) reset(bindings.incoming.socket.remotePort)
        return fail(error, bindings)
      }
    },
    { overrideGlobalObjects: false },
  )
  const server = createServer(certificate, (request, response) => void answer(request, response))
  // Browsers connect ahead of time, and the server would wait for those that never say a word.
  const connections = new Set<Socket>()
  /** Only the connection beneath the encryption can be reset. */
  const reset = (clientPort: number | undefined) =>
    [...connections].find(({ remotePort }) => remotePort === clientPort)?.resetAndDestroy()
  server.on('connection', (connection: Socket) => {
    connections.add(connection.once('close', () => connections.delete(connection)))
  })
  await new Promise<void>((resolve) => {
    server.listen(0, '127.0.0.1', resolve)
  })
  const { port } = server.address() as AddressInfo
  const rules = [...byHost.keys()].map((host) => `MAP ${host}:443 127.0.0.1:${port}`)
  rules.push('MAP * ~NOTFOUND', 'EXCLUDE 127.0.0.1', 'EXCLUDE localhost')
  return {
    switches: [
      `--host-resolver-rules=${rules.join(', ')}`,
      // A proxy would look the hosts up by itself, and lead to the real ones.
      '--no-proxy-server',
      '--ignore-certificate-errors',
    ],
    faults,
    clutter,
    requests,
    async close() {
      const closed = new Promise((resolve) => {
        server.close(resolve)
      })
      for (const connection of connections) connection.destroy()
      await closed
    },
  }
}

function withScripts(site: Site): Site {
  return {
    hosts: site.hosts,
    fetch: async (request) => (await answerScript(request)) ?? site.fetch(request),
    endSession: site.endSession?.bind(site),
  }
}

function fail(error: unknown, { outgoing }: HttpBindings): Response {
  if (error instanceof AnswerLost) {
    // Browsers send a request again by themselves if its connection ends before an answer begins.
    outgoing.writeHead(200, { 'content-length': 100 })
    outgoing.write('{', () => outgoing.destroy())
  } else if (error instanceof ConnectionEnded || outgoing.destroyed) {
    outgoing.destroy()
  } else {
    console.error('A stand-in site has failed:', error)
    return new Response('The stand-in has failed', { status: 500 })
  }
  return RESPONSE_ALREADY_SENT
}
