import { existsSync, readFileSync } from 'node:fs'
import { dirname, join } from 'node:path'
import { fileURLToPath } from 'node:url'
import { build, type Plugin } from 'rolldown'

const SCRIPT_PATH = /^\/static\/([\w-]+\/page\/[\w-]+\.tsx?)\.js$/u

const bundles = new Map<string, Promise<string>>()

/** Where every host serves the bundle of a file below `sites/`. */
export function scriptAddress(file: string): string {
  const address = `/static/${file}.js`
  if (!SCRIPT_PATH.test(address)) throw new Error(`${file} is not in a site's folder "page"`)
  return address
}

/**
 * Answers a request for a page's script; undefined for any other. It is bundled when it is first
 * asked for, so that tests and the demo need no build for it.
 */
export async function answerScript({ url }: Request): Promise<Response | undefined> {
  const file = SCRIPT_PATH.exec(new URL(url).pathname)?.[1]
  if (!file) return undefined
  const code = bundles.get(file) ?? bundle(file)
  bundles.set(file, code)
  return new Response(await code, { headers: { 'content-type': 'text/javascript; charset=utf-8' } })
}

async function bundle(file: string): Promise<string> {
  const { output } = await build({
    input: join(repository(), 'sites', file),
    platform: 'browser',
    transform: {
      jsx: 'react-jsx',
      // Older editors expect both.
      define: { 'process.env.NODE_ENV': '"production"', global: 'globalThis' },
    },
    plugins: [styles],
    write: false,
    output: { format: 'iife' },
  })
  return output[0].code
}

/** `import 'some.css'` adds the style to the page. */
const styles: Plugin = {
  name: 'styles',
  load(id) {
    if (!id.endsWith('.css')) return null
    const style = JSON.stringify({ textContent: readFileSync(id, 'utf8') })
    const code = `document.head.append(Object.assign(document.createElement('style'), ${style}))`
    return { code, moduleType: 'js', moduleSideEffects: true }
  },
}

/** This module runs from its source in tests, and from `dist` in the demo. */
function repository(): string {
  let folder = dirname(fileURLToPath(import.meta.url))
  while (!existsSync(join(folder, 'package.json'))) folder = dirname(folder)
  return folder
}
