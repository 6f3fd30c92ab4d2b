import { copyFileSync, mkdirSync } from 'node:fs'
import { defineConfig, type Plugin, type RolldownOptions } from 'rolldown'
import { pageFunctions } from './tools/page-functions.ts'

// The client finds its window icon beside its own modules.
const hostAssets: Plugin = {
  name: 'host-assets',
  writeBundle() {
    mkdirSync('dist/desktop/assets', { recursive: true })
    copyFileSync('desktop/electron/assets/icon.png', 'dist/desktop/assets/icon.png')
  },
}

const node: RolldownOptions = {
  platform: 'node',
  transform: { target: 'node20' },
  external: ['electron'],
}

export default defineConfig([
  {
    ...node,
    input: { main: 'desktop/electron/frame/main.ts' },
    output: { dir: 'dist/desktop', format: 'cjs', entryFileNames: '[name].cjs' },
    plugins: [pageFunctions(), hostAssets],
  },
  {
    ...node,
    // A sandboxed window accepts its start-up script only as one CommonJS file.
    input: { preload: 'desktop/electron/frame/preload.ts' },
    output: { dir: 'dist/desktop', format: 'cjs', entryFileNames: '[name].cjs' },
  },
  {
    ...node,
    input: { electron: 'desktop/runtime/electron.ts' },
    output: { dir: 'dist/runtime', format: 'cjs', entryFileNames: '[name].cjs' },
  },
  {
    ...node,
    input: { demo: 'tools/start/demo.ts' },
    // The sites bundle their pages' scripts while they run.
    external: ['rolldown'],
    output: { dir: 'dist/demo', format: 'esm', entryFileNames: '[name].mjs' },
  },
])
