import { createServer } from 'node:https'
import type { AddressInfo } from 'node:net'
import { getRequestListener, type HttpBindings } from '@hono/node-server'
import { RESPONSE_ALREADY_SENT } from '@hono/node-server/utils/response'
import { certificate } from './certificate.ts'

/** A stand-in of one outside site: its pages and interfaces under the site's real host names. */
export interface Site {
  hosts: readonly string[]
  fetch(request: Request): Response | Promise<Response>
}

/** Thrown by a site that has done what it was asked to, but whose answer is to get lost. */
export class AnswerLost extends Error {}

export interface RunningSites {
  /** Lead a browser and the client's own requests to the stand-ins; all other hosts are unknown. */
  switches: readonly string[]
  close(): Promise<void>
}

/** One server answers for all sites. Their addresses stay the real ones, default port included. */
export async function startSites(sites: readonly Site[]): Promise<RunningSites> {
  const byHost = new Map(sites.flatMap((site) => site.hosts.map((host) => [host, site] as const)))
  const answer = getRequestListener(
    async (request, env) => {
      try {
        const site = byHost.get(new URL(request.url).hostname)
        return (await site?.fetch(request)) ?? new Response('No such site', { status: 404 })
      } catch (error) {
        if (!(error instanceof AnswerLost)) throw error
        return breakOff(env as HttpBindings)
      }
    },
    { overrideGlobalObjects: false },
  )
  const server = createServer(certificate, (request, response) => void answer(request, response))
  await new Promise<void>((resolve) => {
    server.listen(0, '127.0.0.1', resolve)
  })
  const { port } = server.address() as AddressInfo
  const rules = [...byHost.keys()].map((host) => `MAP ${host}:443 127.0.0.1:${port}`)
  return {
    switches: [
      `--host-resolver-rules=${[...rules, 'MAP * ~NOTFOUND', 'EXCLUDE 127.0.0.1'].join(', ')}`,
      '--ignore-certificate-errors',
    ],
    async close() {
      server.closeAllConnections()
      await new Promise((resolve) => {
        server.close(resolve)
      })
    },
  }
}

/** Browsers send a request again by themselves if its connection ends before an answer begins. */
function breakOff({ outgoing }: HttpBindings): Response {
  outgoing.writeHead(200, { 'content-length': 100 })
  outgoing.write('{', () => outgoing.destroy())
  return RESPONSE_ALREADY_SENT
}
