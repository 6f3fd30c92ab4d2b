import { availableParallelism } from 'node:os'
import { ensureTestBrowser } from './browsers.mjs'
import { ensurePackages, main, run } from './setup.mjs'

/**
 * In this order. Those of one line run beside each other: the contract mostly waits.
 * @type {[name: string, program: string, ...args: string[]][][]}
 */
const STEPS = [
  [['format', 'npx', 'oxfmt', '--check']],
  [['lint', 'npx', 'oxlint']],
  [['types', 'npx', 'tsc', '-b']],
  [['build', 'npm', 'run', 'build']],
  [
    ['unit tests', 'npx', 'vitest', 'run'],
    ['runtime contract', 'node', 'desktop/runtime/contract/run.mjs'],
  ],
  [['running client', 'npx', 'playwright', 'test', '--grep-invert', '@long']],
]

await main(async () => {
  await ensurePackages()
  process.env.VYR_TEST_CHROMIUM = await ensureTestBrowser()
  // For each project, and they run beside each other: more at once only slow each other down. Unlike
  // --maxWorkers, this also reaches the projects that run in a browser.
  process.env.VITEST_MAX_WORKERS ??= String(Math.ceil(availableParallelism() / 2))
  for (const steps of STEPS) {
    const ends = await Promise.allSettled(steps.map(take))
    for (const end of ends) if (end.status === 'rejected') throw end.reason
  }
})

/** @param {(typeof STEPS)[number][number]} step */
async function take([name, program, ...args]) {
  const start = Date.now()
  console.log(`\n— ${name}`)
  await run(program, args, { output: 'always' })
  console.log(`— ${name}: passed in ${((Date.now() - start) / 1000).toFixed(1)} s`)
}
