import { expect, test } from 'vitest'
import { monitoringScene } from '../testing.ts'

/** After these steps disk, service or engine stand differently than before. */
const TELLING_STEP = /^(?:save run|(?:send|hear) (?:runs|progress|result)|type|sent|answer)$/u
/** As many as a run of two engines takes; the last test holds that. */
const STEPS = 27

async function runUntil(fatalStep: number) {
  const scene = await monitoringScene()
  const job = scene.addJob()
  let steps = 0
  const host = scene.startHost({
    onStep(step) {
      if (TELLING_STEP.test(step)) steps += 1
      if (steps === fatalStep) host.flags.isDead = true
    },
  })
  await host.monitor.start(scene.token, '', job.id)
  await host.idle()
  await host.kill()
  return { scene, job, steps }
}

test.each(Array.from({ length: STEPS }, (_step, index) => index + 1))(
  'a process that ends at step %i: no question twice, no saved answer lost, one charge',
  async (fatalStep) => {
    const { scene, job } = await runUntil(fatalStep)
    const left = await scene.record(job.id)
    const next = scene.startHost()
    // What was never recorded is for the user to start again; all else goes on by itself.
    await (left ? next.monitor.scheduleStatus(scene.token, '') : next.run(job.id))
    await expect
      .poll(() => scene.record(job.id), { interval: 5 })
      .toMatchObject({ phase: 'done', cost: 3 })

    const asked = scene.asked()
    expect(asked).toEqual([...new Set(asked)])
    const isLost = (engine: (typeof job.engines)[number]) =>
      left?.attemptedEngines?.includes(engine) && !left.checkpoints?.[engine]
    expect(scene.answered()).toEqual(job.engines.filter((engine) => !isLost(engine)))
    expect(scene.store.monitorRuns.size).toBe(1)
    expect(scene.store.ledger.map(({ cents }) => cents)).toEqual([-300])
  },
)

test('the steps above reach the end of a run', async () => {
  const { scene, job, steps } = await runUntil(Infinity)
  expect(job.status).toBe('done')
  expect(scene.asked()).toEqual(['deepseek', 'qwen'])
  expect(steps).toBe(STEPS)
})
