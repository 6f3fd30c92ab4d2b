import { readFile } from 'node:fs/promises'
import { join } from 'node:path'
import { isRecord } from '#bridge/shapes.ts'
import { trustedWindowsSigners } from '../installer/windows-signature.ts'

/** The build that runs, as its own release manifest tells it. */
export interface InstalledIdentity {
  revision: string
  /** Without it no release counts as newer. */
  publishedAt: string
  version: string
  /** Set for builds whose Windows installers carry a certificate of the vendor. */
  trustedSigners?: readonly string[]
}

export async function installedUpdateIdentity(
  appFolder: string,
  appVersion: string,
): Promise<InstalledIdentity> {
  try {
    const text = await readFile(join(appFolder, 'desktop-release.json'), 'utf8')
    return parseReleaseManifest(JSON.parse(text), appVersion)
  } catch {
    return { revision: 'unknown', publishedAt: '', version: appVersion }
  }
}

function parseReleaseManifest(manifest: unknown, appVersion: string): InstalledIdentity {
  if (!isRecord(manifest) || !isRecord(manifest.desktop)) throw new Error('not a release manifest')
  const { desktop, createdAt, version, codeSigning, hardening } = manifest
  const signed =
    codeSigning === 'authenticode' && isRecord(hardening) && hardening.releaseEligible === true
  return {
    revision: textOr(desktop.sourceRevision, 'unknown'),
    publishedAt: textOr(createdAt, ''),
    version: textOr(version, appVersion),
    trustedSigners: signed ? trustedWindowsSigners(hardening.trustedSigners) : undefined,
  }
}

function textOr(value: unknown, fallback: string): string {
  return typeof value === 'string' ? value : fallback
}
