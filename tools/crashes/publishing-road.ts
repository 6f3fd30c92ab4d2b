import { setTimeout as sleep } from 'node:timers/promises'
import { bindAccount } from '../../tests/client/accounts.ts'
import type { Client } from '../../tests/client/client.ts'
import { MINUTE, SECOND } from '../../tests/client/clock.ts'
import type { Ground } from '../../tests/client/ground.ts'
import { AUTOMATIC } from '../../tests/client/publishing-queue.ts'
import { addTask, publish, type TestTask } from '../../tests/client/publishing.ts'
import { waitFor } from '../../tests/client/wait.ts'
import { PLATFORM_ROWS } from '../../tests/platforms/platform-rows.ts'
import type { Road, Verdict } from './road.ts'

const ENDS = new Set(['published', 'uncertain', 'failed'])
const EXECUTING = ['preparing', 'submit-intent', 'executing']
const AT_WORK = new Set(['review', ...EXECUTING])
/** Longer than a lease and the round of reports that follows its end. */
const SETTLING_MS = 6 * MINUTE

/** From the claim of an article with an image to its receipt, on every platform. */
export const PUBLISHING_ROADS = PLATFORM_ROWS.map(
  ({ platformKey, kind, fewestImages = 0 }): Road => ({
    name: `publishing on ${kind?.name ?? platformKey}`,
    faults: ['double posts', 'lost receipts', 'false receipts', 'tasks without an end'],
    landmarks: [/claim$/u, /submit$/u, /complete$/u],
    async prepare(ground) {
      const account = await bindAccount(ground.client, platformKey)
      const calls = new Set<string>()
      ground.arrivals.on('call', (call) => calls.add(call))
      // The queue would take the demo's tasks too.
      ground.service.store.publishTasks.clear()
      const { content } = ground.sites.platforms[platformKey]
      let journeys = 0
      return () => {
        const task = addTask(ground.service, account, {
          images: Math.max(1, fewestImages),
          ...kind?.wish,
        })
        const { publishClicks } = content
        const isClicked = () => content.publishClicks > publishClicks
        const isUnattended = ++journeys % 2 === 0
        return {
          arrived: isUnattended ? publishByQueue(ground, task) : publish(ground.client, task),
          settle: () => settle(ground, task, { isUnattended, isClicked, calls }),
        }
      }
    },
  }),
)

interface Witness {
  isUnattended: boolean
  /** Whether anybody has clicked to publish it. */
  isClicked: () => boolean
  /** What has arrived at the service. */
  calls: Set<string>
}

async function settle(
  ground: Ground,
  task: TestTask,
  { isUnattended, isClicked, calls }: Witness,
): Promise<Verdict> {
  const { client, sites } = ground
  const look = () => client.ask('publishing', 'status', task.id)
  // Whoever had no line for a while doesn't know how far the task has come.
  const hasEnded = async () => !EXECUTING.includes((await look())?.phase ?? '')
  await waitFor('the end of the run', hasEnded, SETTLING_MS).catch(() => {})
  const left = await look()
  if (isUnattended) await goOnUnattended(ground, task)
  const isStranded = ['failed', 'uncertain'].includes(task.row.status) && !isClicked()
  const failure = (await look())?.failure
  if (!isUnattended) await goOnByHand(ground, task)
  if (task.row.status === 'failed') await tryAgain(client, task, 'retry')
  // A look for the post would keep the account from the next journey.
  await client.ask('publishing', 'close', task.id)

  const { status, publishedUrl, platformKey } = task.row
  const posts = sites.platforms[platformKey].content.posts.filter(
    ({ title }) => title === task.title,
  )
  const hadReceipt =
    left?.phase === 'receipt' ||
    left?.phase === 'done' ||
    calls.has(`POST /api/desktop/publish-queue/${task.id}/complete`)
  const happened = {
    'double posts': posts.length > 1,
    'lost receipts': hadReceipt ? status !== 'published' : status === 'failed' && posts.length > 0,
    'false receipts': status === 'published' && !posts.some(({ url }) => url === publishedUrl),
    'tasks without an end': !ENDS.has(status),
  }
  const how = isUnattended ? 'unattended' : 'by hand'
  return {
    end: `${left?.phase ?? 'no record'} ${failure?.code ?? ''} → ${status} ${how}, ${posts.length} on the site`,
    faults: Object.entries(happened).flatMap(([fault, has]) => (has ? [fault] : [])),
    stranded: isStranded ? (failure?.stage === 'opening' ? 'early' : 'late') : undefined,
  }
}

/** An impatient user, whom the client may refuse. A claim whose lease is over uses up one try. */
async function goOnByHand(ground: Ground, task: TestTask): Promise<void> {
  await tryAgain(ground.client, task, 'prepare')
  await tryAgain(ground.client, task, 'prepare')
  await awaitEnd(ground, task)
}

/** A host that was killed finds its queue running. */
async function goOnUnattended(ground: Ground, task: TestTask): Promise<void> {
  await ground.client.ask('publishing', 'queueStart', AUTOMATIC)
  await awaitEnd(ground, task)
  await ground.client.ask('publishing', 'queueStop')
}

async function publishByQueue({ client }: Ground, task: TestTask): Promise<void> {
  await client.ask('publishing', 'queueStart', AUTOMATIC)
  await waitFor(`the end of "${task.title}"`, () => ENDS.has(task.row.status), SETTLING_MS)
}

/** Lets time pass, but not while the task is executed: its steps would run out of it. */
async function awaitEnd({ client, clock }: Ground, task: TestTask): Promise<void> {
  const givesUpAt = clock.now() + SETTLING_MS
  while (!ENDS.has(task.row.status) && clock.now() < givesUpAt) {
    const snapshot = await client.ask('publishing', 'status', task.id)
    if (!AT_WORK.has(snapshot?.phase ?? '')) await clock.advance(10 * SECOND)
    await sleep(500)
  }
}

async function tryAgain(client: Client, { id }: TestTask, how: 'prepare' | 'retry'): Promise<void> {
  const snapshot = await client.ask('publishing', how, id).catch(() => undefined)
  if (!snapshot?.canApprove) return
  await client.ask('publishing', 'approve', id, { mode: 'automatic' }).catch(() => {})
}
