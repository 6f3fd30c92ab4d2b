/** All at once, as on a user's computer: the queue, monitoring, an unsteady service and an update. */
import type { PlatformAccountRow } from '../bridge/platform-auth-channel.ts'
import { ENGINE_KEYS, PLATFORM_KEYS } from '../bridge/platforms.ts'
import { publishRelease } from '../service/families/desktop/desktop-updates.ts'
import { monitorJobsOf } from '../service/families/monitoring/monitor-records.ts'
import { DEMO_IDS } from '../service/seed/accounts.ts'
import { bindAccount } from './client/accounts.ts'
import { DAY, HOUR, MINUTE, SECOND } from './client/clock.ts'
import { expect } from './client/fixtures.ts'
import { holdingsOf, type Holdings } from './client/holdings.ts'
import { clearOpenJobs, signInToEngines } from './client/monitoring.ts'
import { AUTOMATIC } from './client/publishing-queue.ts'
import { installer, NEW, order, told, updated } from './client/update-fixtures.ts'
import { waitFor } from './client/wait.ts'
import { test, type Day } from './day/day-fixtures.ts'
import { isIdle, workUntil } from './day/day-watch.ts'
import { loginCookies, searchForSecrets } from './day/secrets.ts'
import {
  checkAnswers,
  checkPosts,
  giveUpUnpublished,
  runWave,
  stayAway,
  type Wave,
} from './day/waves.ts'

const NAME = '净水日记'
const DATE = new Date(Date.now() + 2 * DAY).toISOString().slice(0, 10)
const inBeijing = (time: string) => Date.parse(`${DATE}T${time}+08:00`)

/** A daily plan for the beginning of each publishing slot. */
const PLANS = { '08:00': 'question-1', '12:00': 'question-2', '19:00': 'question-5' }

const WAVES: Record<string, Wave> = {
  morning: {
    beginsAt: inBeijing('08:00'),
    away: { at: /\/complete$/u, nth: 1, how: 'broken' },
    video: true,
  },
  noon: {
    beginsAt: inBeijing('12:00'),
    away: { at: /\/submit$/u, nth: 2, how: 'silent' },
    // Its pages carry the login in their addresses.
    refusing: 'wechat_mp',
  },
  evening: { beginsAt: inBeijing('19:00'), away: { at: /\/result$/u, nth: 1, how: 'broken' } },
}
const NEXT_MORNING: Wave = {
  beginsAt: inBeijing('08:00') + DAY,
  away: { at: /\/claim$/u, nth: 2, how: 'silent' },
}

/**
 * The runtime never frees a browser session. So an account has as many as it needs at once: one for its
 * editor or chat, and on a platform one more for the public page that proves a post. Whoever signs in to a
 * new account needs one, too.
 */
const SESSIONS_NEEDED = PLATFORM_KEYS.length * 2 + ENGINE_KEYS.length + 1

test.skip(process.platform !== 'linux', 'AppImages run on Linux')
test.describe.configure({ timeout: HOUR })

test("a day's work on twelve accounts and five engines happens once, and leaves nothing lying @long", async ({
  day,
  profile,
  installation,
}) => {
  const { client, service, line, clock } = day
  const { store, control, faults } = service
  const accounts = await setUpOnTheEve(day)
  const token = await client.page<string>(`localStorage.getItem('vyr_token')`)
  const texts = { article: [] as string[], question: [] as string[], answer: [] as string[] }
  const held = [await holdingsAtRest(day, installation.started)]
  console.log('the eve:', held[0])

  const work = (name: string, wave: Wave, publishing = accounts) =>
    test.step(name, async () => {
      const done = await runWave(day, publishing, wave)
      await checkPosts(day, wave, done)
      await giveUpUnpublished(day, done)
      texts.answer.push(...checkAnswers(day, done))
      texts.question.push(done.job.question)
      texts.article.push(...done.tasks.flatMap(({ reading }) => reading.filter(isSentence)))
      held.push(await holdingsAtRest(day, installation.started))
      const ends = done.tasks.map(({ row }) => row).filter(({ status }) => status !== 'published')
      const unpublished = ends.map(({ platformKey, status }) => `${platformKey} ${status}`)
      console.log(`${name}:`, JSON.stringify({ unpublished, ...held.at(-1) }))
    })

  // Besides its absences, the service turns away looks at the queue and loses answers to receipts.
  faults.add('GET /api/desktop/publish-tasks', { kind: 'refused', status: 503 }, 2)
  faults.add('POST /api/desktop/publish-queue/:taskId/complete', { kind: 'reply-lost' }, 3)
  for (const [name, wave] of Object.entries(WAVES)) await work(name, wave)

  await test.step('midnight', async () => {
    await clock.advanceTo(inBeijing('23:59'))
    line.cut('broken')
    await stayAway(day)
  })
  await work('next morning', NEXT_MORNING, accounts.slice(0, 3))

  await test.step('memory, windows, sessions and temporary files', () => {
    const [atFirst, , atNoon, , atLast] = held as [Holdings, Holdings, Holdings, Holdings, Holdings]
    for (const { windows, temporaryFiles } of held) {
      expect.soft({ ...atFirst, windows, temporaryFiles }).toEqual(atFirst)
    }
    expect
      .soft(Math.max(...held.map(({ sessions }) => sessions)))
      .toBeLessThanOrEqual(SESSIONS_NEEDED)
    // By noon all platforms, engines and diagnostics have run once, and what they load stays.
    expect.soft(dataKiB(atNoon)).toBeLessThan(dataKiB(atFirst) * 1.5)
    expect.soft(dataKiB(atLast)).toBeLessThan(dataKiB(atNoon) * 1.1)
  })

  await test.step('the ordered update', async () => {
    const release = { installer: installer(), version: '0.2.0', revision: NEW }
    await publishRelease(store, 'linux-x64-appimage', release)
    await workUntil(day, 'the control channel', () => control.isConnected(DEMO_IDS.client))
    await order(service, 'update-client')
    // Every look through the bridge would be work that the update waits for.
    await waitFor(
      () => `the client to make way; it has told ${JSON.stringify(told(service))}`,
      () => !client.running,
      5 * MINUTE,
    )
    await updated(installation)
  })

  const { leaks, notSeen, places } = searchForSecrets(day, profile, {
    ...texts,
    cookie: loginCookies(day, NAME),
    password: ['vyr-demo'],
    token: [token],
    lease: [
      ...store.publishLeases.keys(),
      ...[...store.monitorRuns.values()].map(({ leaseToken }) => leaseToken),
    ],
  })
  console.log(`searched ${places} places, among them ${store.errorLogs.size} error logs`)
  expect({ leaks, notSeen }).toEqual({ leaks: [], notSeen: [] })
})

/** The user signs in everywhere, saves the daily plans, starts the queue and goes home. */
async function setUpOnTheEve({ client, service, clock }: Day): Promise<PlatformAccountRow[]> {
  const { store } = service
  clearOpenJobs(service)
  store.queryPlans.clear()
  store.publishTasks.clear()
  await client.see('#login-user')
  await clock.advanceTo(inBeijing('22:00') - DAY)
  await client.enter('client')
  const accounts = []
  for (const platformKey of PLATFORM_KEYS) {
    accounts.push(await bindAccount(client, platformKey, NAME))
  }
  for (const engine of ENGINE_KEYS) await signInToEngines(client, [engine], NAME)

  const [earlier] = monitorJobsOf(store, 'monitor-1')
  for (const [time, questionId] of Object.entries(PLANS)) {
    await client.ask('monitor', 'scheduleSave', '', earlier?.id ?? '', {
      enabled: true,
      time,
      timeZone: 'Asia/Shanghai',
      questionIds: [questionId],
      engines: [...ENGINE_KEYS],
      catchUp: 'all',
    })
  }
  await client.ask('publishing', 'queueStart', { ...AUTOMATIC, dailySchedule: { startDate: DATE } })
  return accounts
}

/** Between two of the checks and follow-ups that the client makes in hidden windows. */
async function holdingsAtRest(day: Day, temporaryFolder: string): Promise<Holdings> {
  // The time limits of finished requests still hold their timers.
  await day.clock.advance(MINUTE, { stepMs: 30 * SECOND })
  let holdings: Holdings | undefined
  await workUntil(day, 'the client to come to rest', async () => {
    if (!(await isIdle(day))) return false
    holdings = await holdingsOf(day.client, temporaryFolder)
    return holdings.windows === 1
  })
  return holdings as Holdings
}

function dataKiB({ memoryKiB, codeKiB }: Holdings): number {
  return memoryKiB - codeKiB
}

/** Not the digest of an image, nor a few words that could stand anywhere. */
function isSentence(text: string): boolean {
  return /\p{Script=Han}{6}/u.test(text)
}
