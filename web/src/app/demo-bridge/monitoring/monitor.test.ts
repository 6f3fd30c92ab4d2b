import { afterEach, expect, test, vi } from 'vitest'
import { startStandIn } from '../../../api/testing/stand-in.ts'
import { callFacet } from '../../../session/bridge.ts'
import { createDemoBridge } from '../demo-bridge.ts'

afterEach(() => vi.unstubAllGlobals())

test("the demo's answers reach the service, also when the first return fails", async () => {
  const { faults, store, signIn } = startStandIn()
  const bridge = createDemoBridge()
  vi.stubGlobal('vyrDesktop', bridge)
  await signIn('client')
  const { monitor } = bridge
  const { id = '' } =
    [...store.monitorJobs.values()].find(({ status }) => status === 'queued') ?? {}
  // Makes the first return fail; the later one gets through.
  faults.add('POST /api/desktop/monitor-runs/:id/result', { kind: 'request-lost' })

  const runs = [
    await callFacet(monitor.start('', '', id, { engines: ['qwen'] })),
    await callFacet(monitor.status('', '', id)),
    await callFacet(monitor.start('', '', id)),
  ]
  // The first start claims the job for one engine. The look brings its only answer, whose return
  // is lost. The second start sends the kept answer again instead of claiming a new run.
  expect(runs.map((run) => run?.phase)).toEqual(['running', 'pending-return', 'done'])
  expect(await callFacet(monitor.history('', '', id))).toMatchObject([
    { results: [{ engine: 'qwen' }] },
  ])
})
