import type { IncomingMessage } from 'node:http'
import type { Connect, Plugin } from 'vite'
import { createDemoService, type DemoService } from './app.ts'
import { requestListener } from './listen.ts'
import { belongsToService, SERVICE_PATHS } from './service-paths.ts'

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
                [SERVICE_PATHS.source]: {
                  target,
                  changeOrigin: true,
                  bypass: (request) => (asksService(request) ? undefined : request.url),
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
  return (request, response, next) => {
    if (asksService(request)) void answer(request, response)
    else next()
  }
}

function asksService({ url = '', headers }: IncomingMessage): boolean {
  return belongsToService(url, headers['sec-fetch-dest'])
}
