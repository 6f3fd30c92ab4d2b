export const RELEASE_MANIFEST = 'desktop-release.json'

export interface Release {
  /** The commit that it is built from, which is also its id in the update feed. */
  revision: string
  version: string
  /** Only a release that was published later replaces it. */
  createdAt: string
  trustedSigners?: readonly string[]
}

/** By this an installed client knows which build it is. Without it, it would never update. */
export function releaseManifest({ revision, version, createdAt, trustedSigners }: Release): string {
  const signing = trustedSigners && {
    codeSigning: 'authenticode',
    hardening: { releaseEligible: true, trustedSigners },
  }
  const manifest = {
    createdAt,
    version,
    desktop: { sourceRevision: revision },
    web: { sourceRevision: revision },
    autoUpdate: 'download-then-confirm',
    ...signing,
  }
  return `${JSON.stringify(manifest, null, 2)}\n`
}
