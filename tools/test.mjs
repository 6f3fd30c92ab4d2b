import { availableParallelism } from 'node:os'
import { join } from 'node:path'
import { ensureTestBrowser } from './browsers.mjs'
import { ensurePackages, main, root, run } from './setup.mjs'

/**
 * In this order. Those of one row run beside each other: the contract mostly waits.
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
  [['running client', 'npx', 'playwright', 'test', '--grep-invert', '@long', '--workers=100%']],
]

await main(async () => {
  await ensurePackages()
  process.env.VYR_TEST_CHROMIUM = await ensureTestBrowser()
  // Elsewhere no program can be kept to a processor.
  if (process.platform === 'linux') {
    process.env.VYR_BROWSER = process.env.VYR_TEST_CHROMIUM
    process.env.VYR_TEST_CHROMIUM = join(root, 'tools/test-browser.sh')
  }
  // For each project, and they run beside each other: more at once only slow each other down. Unlike
  // --maxWorkers, this also reaches the projects that run in a browser.
  process.env.VITEST_MAX_WORKERS ??= String(Math.ceil(availableParallelism() / 2))
  for (const steps of STEPS) {
    const ends = await Promise.allSettled(steps.map(take))
    const failures = ends.flatMap((end) => (end.status === 'rejected' ? [end.reason.message] : []))
    if (failures.length > 0) throw new Error(failures.join('\n'))
  }
})

/**
 * @param {(typeof STEPS)[number][number]} step
 * @param {number} place
 */
async function take([name, program, ...args], place) {
  const start = Date.now()
  console.log(`\n— ${name}`)
  // Two that write at once would wipe each other's lines away.
  await run(program, args, { output: place === 0 ? 'always' : 'on-failure' })
  console.log(`— ${name}: passed in ${((Date.now() - start) / 1000).toFixed(1)} s`)
}
