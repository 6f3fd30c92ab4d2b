import { cpSync, mkdirSync, readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'

export interface InstalledClient {
  revision: string
  publishedAt: string
  /** Public keys by key id, in place of the vendor's. */
  keys?: Record<string, string>
}

/** Lays a client out as its installers do, with a release manifest, and returns its folder. */
export function installClient(
  root: string,
  { revision, publishedAt, keys = {} }: InstalledClient,
): string {
  const folder = join(root, 'app.asar')
  mkdirSync(folder)
  cpSync('package.json', join(folder, 'package.json'))
  cpSync('web/dist', join(folder, 'web/dist'), { recursive: true })
  cpSync('dist/desktop', join(folder, 'dist/desktop'), { recursive: true })
  const host = join(folder, 'dist/desktop/main.cjs')
  let code = readFileSync(host, 'utf8')
  for (const [id, key] of Object.entries(keys)) {
    const [, text = ''] = key.split('\n')
    // The bundle keeps the table as it is written in the settings.
    code = code.replace(new RegExp(`("${id}": pem\\()"[^"]*"`, 'u'), `$1"${text}"`)
    if (!code.includes(text)) throw new Error(`the client has no key ${id}`)
  }
  writeFileSync(host, code)
  const manifest = {
    createdAt: publishedAt,
    version: '0.1.0',
    desktop: { sourceRevision: revision },
    web: { sourceRevision: revision },
    autoUpdate: 'download-then-confirm',
  }
  writeFileSync(join(folder, 'desktop-release.json'), JSON.stringify(manifest))
  return folder
}
