import { mkdtemp, rm, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, onTestFinished, test } from 'vitest'
import { diagnosticBuildInfo } from './build-info.ts'

const REVISION = '0123456789abcdef0123456789abcdef01234567'

test.each([
  ['a release', true, { desktop: { sourceRevision: REVISION } }, REVISION],
  ['a checkout beside a release', false, { desktop: { sourceRevision: REVISION } }, 'development'],
  ['another spelling', true, { desktop: { sourceRevision: REVISION.toUpperCase() } }, 'unknown'],
  ['a build without a manifest', true, undefined, 'unknown'],
])('knows the revision of %s', async (_what, isPackaged, manifest, buildRevision) => {
  const folder = await mkdtemp(join(tmpdir(), 'vyr-build-'))
  onTestFinished(() => rm(folder, { recursive: true }))
  if (manifest) await writeFile(join(folder, 'desktop-release.json'), JSON.stringify(manifest))
  expect(diagnosticBuildInfo({ isPackaged, getAppPath: () => folder })).toEqual({
    packaged: isPackaged,
    buildRevision,
  })
})
