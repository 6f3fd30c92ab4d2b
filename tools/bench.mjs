import { runnerImport } from 'vite'
import { ensurePackages, main, root, run } from './setup.mjs'

// Prints the figures that users feel, each beside its aim: npm run bench [-- PART …]
await main(async () => {
  await ensurePackages()
  await run('npm', ['run', 'build'])
  /** @type {{ module: typeof import('./bench/parts.ts') }} */
  const { module } = await runnerImport(`${root}tools/bench/parts.ts`)
  const known = Object.keys(module.PARTS)
  const wanted = process.argv.length > 2 ? process.argv.slice(2) : known
  if (!wanted.every((name) => known.includes(name))) {
    throw new Error(`The bench has these parts: ${known.join(', ')}`)
  }
  for (const name of wanted) await module.PARTS[name]?.()
})
