import { expect, test, vi } from 'vitest'
import { prepareDesktopUpdate, type UpdateFenceServices } from './update-fence.ts'

/** Services that stop at once, with the order in which they were asked to. */
function services(changes: Partial<UpdateFenceServices> = {}) {
  const events: string[] = []
  // The push runs during the call itself, not in a later turn, so `events` shows the order of the
  // calls.
  const note = (event: string) => async () => void events.push(event)
  const all: UpdateFenceServices = {
    publishingQueue: { pauseForUpdate: note('queue') },
    publishing: { stopForUpdate: note('publishing') },
    publishingJournal: { drain: note('journal') },
    publishingScenes: { stopForUpdate: () => void events.push('scenes') },
    monitoring: { stopForUpdate: note('monitoring'), busy: () => false, updateSaveFailed: false },
    training: { stopForUpdate: note('training'), hasActive: () => false },
    platformAuth: { busy: () => false },
    platformLoginCheck: { stopForUpdate: note('login check') },
    nativeOperations: new Set(),
    closeWindows: () => void events.push('windows'),
    ...changes,
  }
  return { all, events }
}

test('everything is stopped, then waited for, then recorded', async () => {
  const operations = vi.fn(() => 1)
  const nativeOperations = {
    // A getter, because the fence reads `size` again on each poll; the mock counts those reads.
    get size() {
      return operations()
    },
  }
  const { all, events } = services({ nativeOperations })
  const fence = prepareDesktopUpdate(all)
  const stops = [
    'queue',
    'publishing',
    'monitoring',
    'training',
    'login check',
    'scenes',
    'windows',
  ]
  // Checked without awaiting the fence: every stop has to be requested in the same turn, before
  // any of them is waited for.
  expect(events).toEqual(stops)
  await expect.poll(() => operations.mock.calls.length).toBeGreaterThan(1)
  expect(events).toEqual(stops)
  operations.mockReturnValue(0)
  await fence
  // The queue is paused a second time at the end, in case a start admitted just before had
  // switched it on again.
  expect(events).toEqual([...stops, 'journal', 'queue'])
})

test('work that ends too late for the update is still recorded', async () => {
  let busy = true
  const { all, events } = services({ platformAuth: { busy: () => busy } })
  await expect(prepareDesktopUpdate(all, 100)).rejects.toThrow('update-drain-timeout')
  busy = false
  // The rejection ends only the caller's wait. The steps behind it keep polling, so the journal is
  // still drained once `busy` turns false.
  await vi.waitFor(() => expect(events.slice(-2)).toEqual(['journal', 'queue']))
})

test.each<[string, Partial<UpdateFenceServices>, string]>([
  [
    'a task never ends',
    { publishing: { stopForUpdate: () => new Promise<void>(() => {}) } },
    'update-drain-timeout',
  ],
  [
    'a publishing record is lost',
    { publishingJournal: { drain: () => Promise.reject(new Error('发布记录未完整保存')) } },
    '发布记录未完整保存',
  ],
  [
    'a monitoring record is lost',
    { monitoring: { stopForUpdate: async () => {}, busy: () => false, updateSaveFailed: true } },
    'monitor-record-not-saved',
  ],
])('the fence fails when %s', async (_what, changes, message) => {
  // Only the task that never ends uses up the 100 ms. The other two fail sooner, so their own
  // message wins the race against the timeout.
  await expect(prepareDesktopUpdate(services(changes).all, 100)).rejects.toThrow(message)
})
