import { build, preview, type Connect, type PreviewServer } from 'vite'

interface ConsoleServerOptions {
  root: string
  buildFolder: string
  /** Answers for the service. */
  answer: Connect.NextHandleFunction
}

/**
 * Builds the console with its gallery and demo bridge, and serves it on a free port. A built page
 * opens with a few requests, where the development server needs hundreds.
 */
export async function serveConsole(options: ConsoleServerOptions): Promise<PreviewServer> {
  const { root, buildFolder, answer } = options
  // Keeps what only development has, and React's warnings.
  process.env.NODE_ENV = 'development'
  await build({
    configFile: `${root}vite.config.ts`,
    mode: 'development',
    logLevel: 'error',
    build: {
      outDir: buildFolder,
      minify: false,
      reportCompressedSize: false,
      rolldownOptions: {
        input: [`${root}web/index.html`, `${root}web/gallery.html`],
        // A half-written page fails by itself, and the others can be looked at.
        shimMissingExports: true,
      },
    },
  })
  return preview({
    configFile: false,
    build: { outDir: buildFolder },
    preview: { port: 0, headers: { 'cache-control': 'max-age=3600' } },
    plugins: [
      {
        name: 'services',
        configurePreviewServer: ({ middlewares }) => void middlewares.use(answer),
      },
    ],
  })
}
