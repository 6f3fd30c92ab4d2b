/*
 * Writes a release manifest into a temporary folder and checks the identity read back from it. The
 * rows share one file name, so each overwrites the manifest of the row before and they must run
 * one after another.
 */
import { writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { sharedTemporaryFolder } from '../../core/testing.ts'
import { installedUpdateIdentity } from './installed-identity.ts'

const folder = sharedTemporaryFolder()

const build = {
  revision: 'a'.repeat(40),
  publishedAt: '2026-01-01T00:00:00.000Z',
  version: '0.2.0',
}
const signedBy = (trustedSigners: string[]) => ({
  codeSigning: 'authenticode',
  hardening: { releaseEligible: true, trustedSigners },
})

// An empty signer list makes `trustedWindowsSigners` throw, and the whole manifest is then
// dropped: the version falls back to the `0.1.0` passed in, not the manifest's `0.2.0`.
test.each([
  ['an unsigned build demands no signer', {}, build],
  [
    'a signed build demands its signers of every installer',
    signedBy(['ab'.repeat(20)]),
    { ...build, trustedSigners: ['AB'.repeat(20)] },
  ],
  [
    'a signed build that names no signer takes no release for newer',
    signedBy([]),
    { revision: 'unknown', publishedAt: '', version: '0.1.0' },
  ],
])('%s', async (_behaviour, signing, identity) => {
  const { revision, publishedAt, version } = build
  const manifest = { createdAt: publishedAt, version, desktop: { sourceRevision: revision } }
  writeFileSync(join(folder, 'desktop-release.json'), JSON.stringify({ ...manifest, ...signing }))
  expect(await installedUpdateIdentity(folder, '0.1.0')).toEqual(identity)
})
