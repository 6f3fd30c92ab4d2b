import { randomBytes } from 'node:crypto'
import { parseArgs } from 'node:util'
import { runnerImport } from 'vite'
import { ensurePackages, main, root, run } from './setup.mjs'

// Strikes at random instants at the host, its line, the service, the sites and the computer, lets things
// settle and counts what went wrong: npm run crashes [-- ROAD …] [--plays 100] [--clients 2] [--seed TEXT],
// where ROAD is part of a road's name. crashes/road.ts tells how to add one.
await main(async () => {
  const { values, positionals } = parseArgs({
    allowPositionals: true,
    options: {
      plays: { type: 'string', default: '100' },
      clients: { type: 'string', default: '2' },
      seed: { type: 'string', default: randomBytes(4).toString('hex') },
    },
  })
  const plays = Number(values.plays)
  const clients = Number(values.clients)
  if (![plays, clients].every((count) => Number.isInteger(count) && count > 0)) {
    throw new Error('--plays and --clients take a whole number above 0')
  }
  await ensurePackages()
  await run('npm', ['run', 'build'])
  /** @type {{ module: typeof import('./crashes/crash-run.ts') }} */
  const { module } = await runnerImport(`${root}tools/crashes/crash-run.ts`)
  await module.runCrashes({ plays, clients, seed: values.seed, wanted: positionals })
})
