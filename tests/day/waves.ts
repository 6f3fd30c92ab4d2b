/** One slot of the day: a post for each account, a planned question, and the service away. */
import type { PlatformAccountRow } from '../../bridge/platform-auth-channel.ts'
import { ENGINE_KEYS, type PlatformKey } from '../../bridge/platforms.ts'
import type { MonitorJob } from '../../service/families/monitoring/monitor-records.ts'
import { DEMO_IDS } from '../../service/seed/accounts.ts'
import { MINUTE, SECOND } from '../client/clock.ts'
import { expect } from '../client/fixtures.ts'
import { resultsAtService, saidBy } from '../client/monitoring.ts'
import { letQueueLook } from '../client/publishing-queue.ts'
import { addTask, closePlatformWindows, type TestTask } from '../client/publishing.ts'
import type { Day } from './day-fixtures.ts'
import { openJobs, openTasks, workUntil } from './day-watch.ts'
import type { Absence } from './service-line.ts'

export interface Wave {
  /** When its slot begins and its plan is due, in milliseconds since 1970. */
  beginsAt: number
  /** The service goes away under the `nth` request of this kind. */
  away: { at: RegExp; nth: number; how: Absence }
  /** This platform refuses its image, so that a picture of the failed page is uploaded. */
  refusing?: PlatformKey
  /** Douyin gets a video. */
  video?: boolean
}

export interface WaveWork {
  tasks: TestTask[]
  job: MonitorJob
  /** The ids of the tasks and the job that were under way when the service went. */
  struck: Set<string>
}

/** Longer than a task's lease. */
const ABSENCE_MS = 3 * MINUTE

/** Queues the wave's posts ahead of their slot, and works until everything has an end. */
export async function runWave(
  day: Day,
  accounts: PlatformAccountRow[],
  wave: Wave,
): Promise<WaveWork> {
  const { client, service, line, sites, clock } = day
  const tasks = accounts.map((account, place) => queueTask(day, account, wave, place))
  await letQueueLook(client, clock)
  expect
    .soft(tasks.filter(({ row }) => row.attempt > 0).map(({ row }) => row.platformKey))
    .toEqual([])

  for (const engine of ENGINE_KEYS) sites.engines[engine].forgetConversations()
  for (const [key, { content }] of Object.entries(sites.platforms)) {
    content.refusesUploads = key === wave.refusing
  }
  const struck = new Set<string>()
  line.cutAt(wave.away.at, wave.away.nth, wave.away.how, () => {
    const begun = [...openTasks(day), ...openJobs(day)].filter(({ status }) => status !== 'queued')
    for (const { id } of begun) struck.add(id)
  })
  await clock.advanceTo(wave.beginsAt)
  await workUntil(day, `the request ${wave.away.at}`, () => line.isCut)
  await stayAway(day)

  const plannedJobs = () =>
    [...service.store.monitorJobs.values()].filter(
      ({ schedule }) => schedule && Date.parse(schedule.dueAt) === wave.beginsAt,
    )
  const isOpen = () =>
    plannedJobs().length === 0 || openJobs(day).length + openTasks(day).length > 0
  await workUntil(day, 'every task and run to end', () => !isOpen())
  await workUntil(day, 'the receipt of every post', () =>
    tasks.every((task) => task.row.status === 'published' || postsOf(day, task).length === 0),
  )
  const [job, ...others] = plannedJobs()
  if (!job || others.length > 0) throw new Error('the plan was not due exactly once')
  return { tasks, job, struck }
}

/** Lets a stretch pass on a line that is cut, and sees the client come back by itself. */
export async function stayAway(day: Day): Promise<void> {
  const { service, line, clock } = day
  const isConnected = () => service.control.isConnected(DEMO_IDS.client)
  await clock.advance(ABSENCE_MS, { stepMs: 15 * SECOND })
  await expect.poll(isConnected).toBe(false)
  line.mend()
  await workUntil(day, 'the control channel', isConnected)
}

/** Whatever the service's absence has not struck is published, once, and known by its address. */
export async function checkPosts(day: Day, wave: Wave, { tasks, struck }: WaveWork): Promise<void> {
  for (const task of tasks) {
    const { platformKey, status, publishedUrl } = task.row
    const local = await day.client.ask('publishing', 'status', task.id)
    const subject = `${platformKey}: ${JSON.stringify(local)}`
    const addresses = postsOf(day, task).map(({ url }) => url)
    expect.soft(addresses, subject).toEqual(status === 'published' ? [publishedUrl] : [])
    if (platformKey === wave.refusing) expect.soft(status, subject).toBe('failed')
    else if (!struck.has(task.id)) expect.soft(status, subject).toBe('published')
  }
}

/** The user finds no post for these tasks and gives them up. The client would look for seven days. */
export async function giveUpUnpublished({ client }: Day, work: WaveWork): Promise<void> {
  const unpublished = work.tasks.filter(({ row }) => row.status !== 'published')
  // Only a task that fails leaves its window to the user. It stays also when the post is found later.
  const failed = new Set([...unpublished, ...work.tasks.filter(({ id }) => work.struck.has(id))])
  const shown = async () => (await client.windows()).filter(({ visible }) => visible).length
  await expect.poll(shown).toBeLessThanOrEqual(1 + failed.size)
  for (const { id } of unpublished) await client.ask('publishing', 'close', id)
  await closePlatformWindows(client)
}

/** No engine is asked twice, and the service has each one's own words. Answers those words. */
export function checkAnswers({ service, sites }: Day, { job, struck }: WaveWork): string[] {
  const results = resultsAtService(service, job)
  const answered = ENGINE_KEYS.filter((engine) => typeof results[engine] === 'object')
  for (const engine of ENGINE_KEYS) {
    const asked = sites.engines[engine].sends.map(({ question }) => question)
    const isNeverAsked = asked.length === 0 && !answered.includes(engine)
    if (!isNeverAsked) expect.soft(asked, engine).toEqual([job.question])
  }
  for (const engine of answered) expect.soft(results[engine]).toEqual(saidBy(sites, job, engine))
  // A run that is stopped between a question and its checkpoint loses that one answer.
  const mayBeLost = struck.has(job.id) ? 1 : 0
  expect.soft(Object.keys(results)).toHaveLength(ENGINE_KEYS.length)
  expect
    .soft(ENGINE_KEYS.length - answered.length, JSON.stringify(results))
    .toBeLessThanOrEqual(mayBeLost)
  return answered.flatMap((engine) => saidBy(sites, job, engine).lines)
}

/** Due at once, so that only the slots hold it back; unless the account still has its last one. */
function queueTask(day: Day, account: PlatformAccountRow, wave: Wave, place: number): TestTask {
  const { service, clock } = day
  const last = [...service.store.publishTasks.values()].findLast(
    ({ platformAccountId }) => platformAccountId === account.id,
  )
  const isVideo = wave.video && account.platformKey === 'douyin'
  const task = addTask(service, account, isVideo ? { video: {} } : { images: 1 })
  const mayHaveSlot = last !== undefined && last.status !== 'published'
  // Tasks take their turn by their time.
  task.row.scheduledAt = new Date((mayHaveSlot ? wave.beginsAt : clock.now()) + place).toISOString()
  return task
}

function postsOf({ sites }: Day, { row, title }: TestTask) {
  return sites.platforms[row.platformKey].content.posts.filter((post) => post.title === title)
}
