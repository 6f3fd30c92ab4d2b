import type { Plugin } from 'vite'

/**
 * Lets the browser keep the modules that it has loaded for a test file. Each file gets a fresh
 * frame, and asking again for its six hundred modules took longer than most files' tests.
 * No test mocks a module, which this would undo.
 * Failures still name their lines without the inline source maps: Vitest maps stacks on the server.
 */
export function cachedModules(): Plugin {
  return {
    name: 'cached-modules',
    configureServer({ config, environments, middlewares }) {
      // A file that is being edited must not be kept.
      if (config.server.watch) return
      middlewares.use(({ url = '', headers }, response, next) => {
        const module = environments.client.moduleGraph.urlToModuleMap.get(url)
        if (headers['sec-fetch-dest'] !== 'script' || !module?.transformResult) return next()
        response.writeHead(200, {
          'content-type': 'text/javascript',
          'cache-control': 'max-age=3600, immutable',
        })
        response.end(module.transformResult.code)
      })
    },
  }
}
