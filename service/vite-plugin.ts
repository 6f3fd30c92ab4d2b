import type { IncomingMessage } from 'node:http'
import type { Connect, Plugin } from 'vite'
import { createDemoService, type DemoService } from './app.ts'
import { requestListener } from './listen.ts'

const PATHS = '^/(?:api|uploads|downloads|site)(?:[/?]|$)'

/**
 * Answers for the service behind the console's development server. With `VYR_API` the running
 * service of that address answers instead, which a desktop client needs: it talks to one itself.
 */
export function demoService(): Plugin {
  const target = process.env.VYR_API
  return {
    name: 'vyr-demo-service',
    apply: 'serve',
    config: () =>
      target
        ? {
            server: {
              proxy: {
                [PATHS]: {
                  target,
                  changeOrigin: true,
                  bypass: (request) => (opensPage(request) ? request.url : undefined),
                },
              },
            },
          }
        : {},
    configureServer(server) {
      if (target) return
      const service = createDemoService()
      service.store.absentDesktop = true
      server.middlewares.use(serviceMiddleware(service))
    },
  }
}

/** Lets a stand-in answer the service's paths, and passes all others on. */
export function serviceMiddleware(service: DemoService): Connect.NextHandleFunction {
  const answer = requestListener(service)
  const paths = new RegExp(PATHS, 'u')
  return (request, response, next) => {
    if (!paths.test(request.url ?? '') || opensPage(request)) next()
    else void answer(request, response)
  }
}

/** The console has its own page at /site/ID, which then reads the site from the same address. */
function opensPage({ url, headers }: IncomingMessage): boolean {
  return url?.startsWith('/site/') === true && headers['sec-fetch-dest'] === 'document'
}
