import { randomUUID } from 'node:crypto'
import { expect, test, vi } from 'vitest'
import { OWNER, untilStopped } from '../testing.ts'
import { PublishingScenes, type CaptureScene } from './publishing-scenes.ts'

/** The service may make its ids in another way than the usual generators. */
const ORDERED_ID = '12345678-1234-0234-0234-123456789abc'

const showsPage: CaptureScene = async () => ({ pageBundle: {} })

function registry() {
  const scenes = new PublishingScenes()
  const events: Record<string, unknown>[] = []
  const finished = vi.fn()
  const open = (taskId: string, capture = showsPage, owner = {}) =>
    scenes.register(
      {
        ownerId: OWNER,
        scopeId: 'login',
        assertCurrent() {},
        describe: () => ({ taskId }),
        ...owner,
      },
      capture,
    )
  const start = () =>
    scenes.start({
      ownerId: OWNER,
      commandId: ORDERED_ID,
      assertCurrent() {},
      record: async (event) => void events.push(event as Record<string, unknown>),
      finished,
    })
  const ended = () => vi.waitFor(() => expect(finished).toHaveBeenCalledOnce())
  return { scenes, events, open, start, ended }
}

test("the owner's ten newest windows are captured, and one that fails stops no other", async () => {
  const { scenes, events, open, start, ended } = registry()
  for (let number = 1; number <= 11; number += 1) open(`task-${number}`)
  open('without a page', async () => ({}))
  open('of another user', showsPage, { ownerId: randomUUID() })
  open('of a queue that has gone', showsPage, { scopeId: 'job', parentScopeId: 'earlier' })
  open('closed')()
  scenes.detach('earlier')

  expect(await start()).toBe(true)
  await ended()
  expect(events).toMatchObject([
    { code: 'PUBLISH_SCENES_REQUESTED', details: { sceneCount: 10, skippedSceneCount: 2 } },
    ...Array.from({ length: 9 }, (_, index) => ({ taskId: `task-${11 - index}` })),
    { code: 'PUBLISH_SCENES_COLLECTED', details: { sceneCount: 9, failedSceneCount: 1 } },
  ])
})

test('one collection runs at a time, until an update interrupts it', async () => {
  const { scenes, events, open, start, ended } = registry()
  open('hangs', (signal) => untilStopped({ signal }))
  open('answers')
  expect([await start(), await start()]).toEqual([true, false])
  await vi.waitFor(() => expect(events).toHaveLength(2))

  scenes.stopForUpdate()
  await ended()
  expect(events[2]).toMatchObject({
    code: 'PUBLISH_SCENES_INTERRUPTED',
    details: { sceneCount: 1, failedSceneCount: 1 },
  })
})
