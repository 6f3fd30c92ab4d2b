import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { runnerImport } from 'vite'
import { findTestBrowser } from './browsers.mjs'
import { ensurePackages, main, root } from './setup.mjs'

// Pictures of pages and their states in both themes and sizes: npm run screens [-- PART …], where
// PART is part of a path or of a scene's name. web/README.md tells how to add a scene.
await main(async () => {
  await ensurePackages()
  // The rest is TypeScript, like the scenes and the service, which Vite translates.
  /** @type {{ module: typeof import('./screens/pictures.ts') }} */
  const { module } = await runnerImport(`${root}tools/screens/pictures.ts`)
  const buildFolder = mkdtempSync(join(tmpdir(), 'vyr-screens-'))
  try {
    await module.takePictures({
      root,
      buildFolder,
      browserPath: findTestBrowser(),
      wanted: process.argv.slice(2),
    })
  } finally {
    rmSync(buildFolder, { recursive: true, force: true })
  }
})
