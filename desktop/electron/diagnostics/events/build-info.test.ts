import { writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { temporaryFolder } from '../../core/testing.ts'
import { diagnosticBuildInfo } from './build-info.ts'

const REVISION = '0123456789abcdef0123456789abcdef01234567'

test.each([
  ['a release', true, { desktop: { sourceRevision: REVISION } }, REVISION],
  ['a checkout beside a release', false, { desktop: { sourceRevision: REVISION } }, 'development'],
  ['another spelling', true, { desktop: { sourceRevision: REVISION.toUpperCase() } }, 'unknown'],
  ['a build without a manifest', true, undefined, 'unknown'],
])('knows the revision of %s', async (_what, isPackaged, manifest, buildRevision) => {
  const folder = temporaryFolder()
  if (manifest) await writeFile(join(folder, 'desktop-release.json'), JSON.stringify(manifest))
  expect(diagnosticBuildInfo({ isPackaged, getAppPath: () => folder })).toEqual({
    packaged: isPackaged,
    buildRevision,
  })
})
