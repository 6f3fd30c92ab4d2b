import { cpSync, readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { COMMON_API, MEDIA_HOST } from '../desktop/electron/core/settings/service.ts'
import { PACKAGED_EXECUTABLE } from '../desktop/electron/frame/app-configuration.ts'
import { RELEASE_MANIFEST, releaseManifest, type Release } from './release-manifest.ts'
import { keyLine, PLACEHOLDER_KEYS, type Vendor } from './vendor.ts'

const HOST = 'dist/desktop/main.cjs'

/**
 * Lays out all that ships, from the build that stands. It is the very host that the tests ran, with
 * the vendor's values in place of the placeholders.
 */
export function layOutClient(folder: string, release: Release, vendor: Vendor): void {
  for (const built of ['dist/desktop', 'web/dist']) {
    cpSync(built, join(folder, built), { recursive: true })
  }
  writeFileSync(join(folder, HOST), withValuesOf(vendor, readFileSync(HOST, 'utf8')))
  writeFileSync(join(folder, RELEASE_MANIFEST), releaseManifest(release))
  const description = {
    name: PACKAGED_EXECUTABLE,
    version: release.version,
    description: 'Desktop client of the VYR service',
    author: vendor.maintainer,
    homepage: vendor.origin,
    main: HOST,
  }
  writeFileSync(join(folder, 'package.json'), `${JSON.stringify(description, null, 2)}\n`)
}

function withValuesOf({ origin, mediaHost, keys }: Vendor, host: string): string {
  const keyLines = Object.entries(keys).map(
    ([id, key]) => [keyLine(PLACEHOLDER_KEYS[id] ?? ''), keyLine(key)] as const,
  )
  let code = host
  for (const [placeholder, value] of [[COMMON_API, origin], [MEDIA_HOST, mediaHost], ...keyLines]) {
    const pieces = code.split(JSON.stringify(placeholder))
    if (!placeholder || pieces.length === 1) throw new Error(`the host has no place for ${value}`)
    code = pieces.join(JSON.stringify(value))
  }
  return code
}
