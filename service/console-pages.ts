import { serveStatic } from '@hono/node-server/serve-static'
import { Hono } from 'hono'
import type { DemoService } from './app.ts'
import { belongsToService } from './service-paths.ts'

/** Shows the built console at the service's own address, as the real one does: share links lead there. */
export function withConsolePages(service: DemoService, folder: string): DemoService {
  const pages = new Hono()
  pages.get('*', serveStatic({ root: folder }), serveStatic({ root: folder, path: 'index.html' }))
  return {
    ...service,
    async fetch(input, init) {
      const wantsPage =
        input instanceof Request &&
        !belongsToService(new URL(input.url).pathname, input.headers.get('sec-fetch-dest'))
      return wantsPage ? pages.fetch(input) : service.fetch(input, init)
    },
  }
}
