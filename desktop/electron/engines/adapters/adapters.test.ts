/** Real windows on the stand-ins of the five engines. Every test runs on all of them at once. */
import { BrowserWindow } from 'electron'
import { beforeAll, beforeEach, expect, test, vi } from 'vitest'
import { ENGINE_KEYS, type EngineKey } from '#bridge/platforms.ts'
import { startAllSites, type AllSites } from '../../../../sites/all-sites.ts'
import { CHAT_PATHS, type Trouble } from '../../../../sites/engines/chat-contract.ts'
import { answerLines, EXCUSE } from '../../../../sites/engines/replies.ts'
import { prepareWindows } from '../../accounts/window-testing.ts'
import type { EngineState } from '../catalogue/engine-state.ts'
import type { EngineFailure } from '../engine-failure.ts'
import { createMonitorEngineWindow } from '../engine-window.ts'
import type { AnswerCheckpoint } from '../proofs/answer-checkpoint.ts'
import type { Answered, AskOptions, EngineWindowOptions } from '../window/engine-window-types.ts'

/**
 * The same text goes into each ask and each lookup of sends, so countSends and outcomeOf can find
 * on the site what a window has sent.
 */
const QUESTION = '3000元以内的RO净水器哪家好？'
const ACCOUNT = '净水日记'
/**
 * Defaults for ask and recover, spread before a test's own options. A row with settleMs 10_000
 * therefore replaces the 300 here and keeps pollMs 100.
 */
const QUICK = { pollMs: 100, settleMs: 300 }

let sites: AllSites
/**
 * Undefined until beforeAll is through. openWindow reads it with ?. for that reason: the windows
 * that sign in start without a seed, all later ones start logged in.
 */
let logins: Record<EngineKey, EngineState>

vi.setConfig({ testTimeout: 120_000, hookTimeout: 120_000 })
prepareWindows(async () => (sites = await startAllSites()))

beforeAll(async () => {
  logins = await onAllEngines(signIn)
})

// The sites outlive each test, so whatever a test does to them has to be undone here. A blocked
// account or a fault that never runs out would otherwise decide the next test, and sends left over
// would spoil the exact counts.
beforeEach(() => {
  sites.faults.clear()
  for (const model of Object.values(sites.engines)) {
    model.recover()
    model.says = {}
    model.forgetConversations()
    model.account(ACCOUNT).blocked = false
  }
})

test('an answer that changes while its sources open is taken in its last form', async () => {
  const outcomes = await onAllEngines(async (engine) => {
    const { outcome } = await ask(engine, ['answer-changes'])
    // outcomeOf compares with the reply as the site holds it at the end, so "answered" alone
    // wouldn't show which form that was. The line count pins it down.
    return [outcome, sites.engines[engine].sends[0]?.reply.lines.length]
  })
  expect(outcomes).toEqual(everywhere(['answered', 9]))
})

/**
 * One row of the table below: the troubles to switch on, the end expected from each engine, and
 * how often the question may reach the site. An engine that differs is written after the spread of
 * everywhere, where the later key wins.
 */
interface Way {
  name: string
  troubles: Trouble[]
  options?: AskOptions
  ends: Record<EngineKey, string>
  sends: number
}

/**
 * The rows call everywhere while the module loads. That works because it is a function
 * declaration, which is hoisted; a const arrow function further down would throw here.
 */
const WAYS: Way[] = [
  {
    name: 'a captcha before sending',
    troubles: ['captcha-on-opening'],
    ends: everywhere('ENGINE_VERIFICATION_REQUIRED'),
    sends: 0,
  },
  {
    name: 'a person who types along',
    troubles: ['person-types'],
    ends: everywhere('ENGINE_INPUT_CHANGED'),
    sends: 0,
  },
  {
    name: 'a send control that stays disabled',
    troubles: ['send-disabled'],
    ends: everywhere('ENGINE_INPUT_NOT_READY'),
    sends: 0,
  },
  {
    name: 'a failed request, which only Qwen tells beside the place of the answer',
    troubles: ['failed-request'],
    ends: { ...everywhere('ENGINE_NO_ANSWER'), qwen: 'ENGINE_RESPONSE_FAILED' },
    sends: 1,
  },
  {
    name: "a limit, told in the answer's place",
    troubles: ['limit-reached'],
    ends: everywhere('ENGINE_NO_ANSWER'),
    sends: 1,
  },
  {
    name: 'an answer that is withdrawn while it is written',
    troubles: ['answer-withdrawn'],
    ends: everywhere('ENGINE_NO_ANSWER'),
    sends: 1,
  },
  {
    name: "a queue, told in the answer's place until that comes",
    troubles: ['queued-first'],
    ends: everywhere('answered'),
    sends: 1,
  },
  {
    name: "a person's next question, which only Yuanbao keeps apart",
    troubles: ['person-follows-up'],
    // The next answer begins before the first has settled, and nobody waits the time out.
    options: { settleMs: 10_000, timeoutMs: 300_000 },
    ends: { ...everywhere('ENGINE_ORIGINAL_CONVERSATION_MISSING'), yuanbao: 'answered' },
    sends: 1,
  },
  {
    name: 'a page that leaves for a foreign site',
    troubles: ['leaves-after-sending'],
    ends: everywhere('ENGINE_NAVIGATION_BLOCKED'),
    sends: 1,
  },
]

test.each(WAYS)('$name', async ({ troubles, options, ends, sends }) => {
  const outcomes = await onAllEngines(async (engine) => {
    // The row's own options come last and win over limitFor. No row ends in
    // ENGINE_RESPONSE_TIMEOUT, so limitFor adds nothing for the present ones.
    return (await ask(engine, troubles, { ...limitFor(ends[engine]), ...options })).outcome
  })
  expect(outcomes).toEqual(ends)
  // The count comes from the site and not from the window, so it is polled until it agrees instead
  // of being read once.
  await expect.poll(() => onAllEngines(countSends)).toEqual(everywhere(sends))
})

test("the answer to a person's question doesn't stand in for one that never came", async () => {
  const outcomes = await onAllEngines(async (engine) => {
    // The limit of 8500 ms is the one for timeouts, but ENGINE_RESPONSE_TIMEOUT is not among the
    // codes accepted below.
    const troubles: Trouble[] = ['failed-request', 'person-follows-up']
    return (await ask(engine, troubles, limitFor('ENGINE_RESPONSE_TIMEOUT'))).outcome
  })
  // Qwen's own notice may or may not be seen before the next question hides it.
  const isFailure = expect.stringMatching(
    /^ENGINE_(?:NO_ANSWER|RESPONSE_FAILED|ORIGINAL_CONVERSATION_MISSING)$/u,
  ) as string
  // The matcher is applied to each engine by itself, so the engines may end with different codes
  // of the three.
  expect(outcomes).toEqual(everywhere(isFailure))
})

test('an excuse is no answer, even with all that belongs to one', async () => {
  const outcomes = await onAllEngines(async (engine) => {
    // If the excuse were taken as an answer, outcomeOf would give "answered" or the text that was
    // read, but not the failure code expected below.
    sites.engines[engine].says = { lines: [EXCUSE] }
    return (await ask(engine, [])).outcome
  })
  expect(outcomes).toEqual(everywhere('ENGINE_NO_ANSWER'))
})

test('a server that fails when the question is sent is no lost login', async () => {
  const ends = { ...everywhere('ENGINE_NO_ANSWER'), qwen: 'ENGINE_RESPONSE_FAILED' }
  // Set once, before any engine asks, and in force for all of them. A window that took the 504 for
  // a lost login would end with a login code instead of the expected ones.
  sites.faults.add(`POST *${CHAT_PATHS.send}`, { kind: 'refused', status: 504 }, Infinity)
  const outcomes = await onAllEngines(async (engine) => (await ask(engine, [])).outcome)
  expect(outcomes).toEqual(ends)
})

test("yesterday's answer to the same question, which the page restores late, isn't today's", async () => {
  const outcomes = await onAllEngines(async (engine) => {
    const yesterday = await ask(engine, [])
    await yesterday.chat.dispose()
    // Both asks send the same question, and outcomeOf compares with the last send. The second ask
    // can therefore count as answered only if what it read equals today's reply.
    return [yesterday.outcome, (await ask(engine, ['restores-late'], { settleMs: 1500 })).outcome]
  })
  expect(outcomes).toEqual(everywhere(['answered', 'answered']))
})

test('a login that ends is a wall in the middle of an answer, and before the next question', async () => {
  const outcomes = await onAllEngines(async (engine) => {
    // The account is blocked only when a checkpoint arrives, so the first ask is already under way
    // by then. It stays blocked for the second ask, until beforeEach lifts it.
    const onCheckpoint = () => void (sites.engines[engine].account(ACCOUNT).blocked = true)
    const during = await ask(engine, ['endless-answer'], { onCheckpoint })
    // The elements are evaluated in order, so the count is taken after both asks. A total of 1
    // means that the second question was never sent.
    return [during.outcome, (await ask(engine, [])).outcome, countSends(engine)]
  })
  expect(outcomes).toEqual(everywhere(['ENGINE_LOGIN_REQUIRED', 'ENGINE_LOGIN_REQUIRED', 1]))
})

test.each([
  ['an answer that never ends', 'endless-answer', 'ENGINE_RESPONSE_TIMEOUT'],
  ['a captcha after sending', 'captcha-on-sending', 'ENGINE_VERIFICATION_REQUIRED'],
] as const)('%s: once it is over, a new window reads the answer', async (_way, trouble, ends) => {
  const outcomes = await onAllEngines(async (engine) => {
    let recovery: AnswerCheckpoint | null = null
    // Each checkpoint replaces the one before, so the new window continues from the latest.
    const onCheckpoint = (checkpoint: AnswerCheckpoint) => void (recovery = checkpoint)
    const { outcome, chat } = await ask(engine, [trouble], { onCheckpoint, ...limitFor(ends) })
    // If the callback brought no checkpoint, the old window is asked for one until it has it, for
    // at most 60 seconds. This has to come before dispose.
    recovery ??= await vi.waitUntil(() => chat.recoverCheckpoint(QUESTION), 60_000)
    await chat.dispose()
    // The trouble ends before the new window opens, or that window would meet it again.
    sites.engines[engine].recover()

    const later = await open(engine, { recovery, show: false })
    const options = { ...QUICK, timeoutMs: 60_000, onRecoveredCheckpoint() {} }
    const recovered = await outcomeOf(engine, later.chat.recover(QUESTION, options))
    // A count of 1 shows that the answer was read from the existing conversation and the question
    // not sent again.
    return [outcome, recovered, countSends(engine)]
  })
  expect(outcomes).toEqual(everywhere([ends, 'answered', 1]))
})

/** Long enough for a wrong answer to be taken. Any other end gets all the time that it needs. */
function limitFor(ends: string): AskOptions {
  return ends === 'ENGINE_RESPONSE_TIMEOUT' ? { timeoutMs: 8500 } : {}
}

/**
 * The engines run side by side, and one rejection fails the whole call. Expected failures must
 * therefore be turned into values first, as outcomeOf does. Results are keyed by engine, so a
 * failed comparison names the one that differs.
 */
async function onAllEngines<Result>(work: (engine: EngineKey) => Result | Promise<Result>) {
  const entries = await Promise.all(ENGINE_KEYS.map(async (key) => [key, await work(key)]))
  return Object.fromEntries(entries) as Record<EngineKey, Result>
}

function everywhere<Value>(value: Value): Record<EngineKey, Value> {
  return Object.fromEntries(ENGINE_KEYS.map((key) => [key, value])) as Record<EngineKey, Value>
}

function countSends(engine: EngineKey): number {
  return sites.engines[engine].sendsOf(QUESTION).length
}

/** One after the other, or nobody could tell which of the new windows is whose. */
let opening: Promise<unknown> = Promise.resolve()

function open(engine: EngineKey, options: Partial<EngineWindowOptions>) {
  const opened = opening.then(() => openWindow(engine, options))
  // The caller still gets a failed opening through the returned promise. The queue swallows it,
  // because a rejected queue would keep every later window from opening.
  opening = opened.catch(() => {})
  return opened
}

async function openWindow(engine: EngineKey, options: Partial<EngineWindowOptions>) {
  // The new window is found as the one that wasn't in the list before. That is only certain while
  // no other window opens in between, which the queue in open ensures for these tests.
  const before = BrowserWindow.getAllWindows()
  const seed = logins?.[engine]
  const chat = await createMonitorEngineWindow({ engine, ownerId: 'owner', seed, ...options })
  const window = BrowserWindow.getAllWindows().find((each) => !before.includes(each))!
  return { chat, page: window.webContents }
}

async function signIn(engine: EngineKey): Promise<EngineState> {
  const { chat, page } = await open(engine, {})
  const signInAddress = `JSON.parse(document.getElementById('page-data')?.text ?? '{}').signInAddress`
  // Without page data or an address in it, the expression falls back to location.href, and the
  // current page is loaded again.
  await page.loadURL(String(await page.executeJavaScript(`${signInAddress} ?? location.href`)))
  const submit = `document.forms[0].elements.name.value = '${ACCOUNT}'; document.forms[0].requestSubmit()`
  // Submitting the form leaves the document that runs the script, so its result is neither awaited
  // nor allowed to fail the test. The wait below decides instead.
  void page.executeJavaScript(submit).catch(() => {})
  const { state } = await vi.waitUntil(async () => {
    // Between two documents there is nothing to look at.
    const snapshot = await chat.snapshot().catch(() => undefined)
    return snapshot?.loggedIn && snapshot
  }, 100_000)
  await chat.dispose()
  return state
}

async function ask(engine: EngineKey, troubles: Trouble[], options: AskOptions = {}) {
  // Troubles are set before the window opens, since some act on opening. They are only added here;
  // a later ask on the same engine still has them unless the test removes them.
  for (const trouble of troubles) sites.engines[engine].troubles.add(trouble)
  const { chat } = await open(engine, {})
  return { outcome: await outcomeOf(engine, chat.ask(QUESTION, { ...QUICK, ...options })), chat }
}

/** The failure's code, or "answered" for exactly what the site has said to the question. */
async function outcomeOf(engine: EngineKey, work: Promise<Answered>): Promise<string> {
  // A failure becomes its code, a string, which tells it apart from an answer object. An error
  // without a code gives undefined, and the lines below then throw instead of hiding it.
  const answered = await work.catch((error: EngineFailure) => error.code)
  if (typeof answered === 'string') return answered
  const { answer, citations } = answered.observation
  const { reply } = sites.engines[engine].sendsOf(QUESTION).at(-1)!
  // Runs of line breaks count as one, so "a\n\nb" is read as ["a", "b"]. Citations must agree in
  // content and order. On a mismatch the text that was read is returned, so the failed comparison
  // shows it.
  const read = JSON.stringify([answer.split(/\n+/u), citations])
  return read === JSON.stringify([answerLines(reply), reply.sources]) ? 'answered' : read
}
