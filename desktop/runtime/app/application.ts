import { existsSync, readFileSync } from 'node:fs'
import { dirname, join, resolve } from 'node:path'
import { versions } from '../versions.ts'

interface Manifest {
  name?: string
  productName?: string
  version?: string
}

/** Who the running application is, as its package.json says. */
export const application = {
  folder: '',
  name: 'Electron',
  version: versions.electron,
  /** Undefined until the host chooses one. */
  userAgent: undefined as string | undefined,
}

const script = resolve(process.argv[1] ?? '.')
// A test runner starts itself from node_modules; the application is then where it was called.
const started = script.includes('/node_modules/') ? process.cwd() : script
application.folder = dirname(started)
// As in Electron, a folder can be started too.
for (let folder = started; ; folder = dirname(folder)) {
  const manifest = join(folder, 'package.json')
  if (existsSync(manifest)) {
    const { name, productName, version } = JSON.parse(readFileSync(manifest, 'utf8')) as Manifest
    application.folder = folder
    application.name = productName ?? name ?? application.name
    application.version = version ?? application.version
    break
  }
  if (folder === dirname(folder)) break
}

/** The user agent of every page and request that was given no other. */
export function defaultUserAgent(): string {
  const product = `${application.name.replaceAll(/\s/gu, '')}/${application.version}`
  return (
    application.userAgent ??
    `Mozilla/5.0 (X11; Linux x86_64) AppleWebKit/537.36 (KHTML, like Gecko) ${product} Chrome/${versions.chrome} Electron/${versions.electron} Safari/537.36`
  )
}
