import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import type { App } from 'electron'
import { isRevision } from '#bridge/identifiers.ts'
import { membersOf } from '../../core/foreign-data.ts'

export interface BuildInfo {
  packaged: boolean
  /** The source revision of a release, "development" for a checkout, or "unknown". */
  buildRevision: string
}

export function diagnosticBuildInfo(app: Pick<App, 'isPackaged' | 'getAppPath'>): BuildInfo {
  // A checkout may hold a release's manifest, but isn't that release.
  if (!app.isPackaged) return { packaged: false, buildRevision: 'development' }
  return { packaged: true, buildRevision: releaseRevision(app.getAppPath()) ?? 'unknown' }
}

function releaseRevision(appFolder: string): string | undefined {
  try {
    const text = readFileSync(join(appFolder, 'desktop-release.json'), 'utf8')
    const manifest: unknown = JSON.parse(text)
    const desktop = membersOf(manifest).desktop
    const revision = membersOf(desktop).sourceRevision
    return isRevision(revision) ? revision : undefined
  } catch {
    return undefined
  }
}
