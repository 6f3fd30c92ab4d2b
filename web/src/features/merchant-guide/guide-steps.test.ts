/*
 * Checks the path from raw replies to the status of a step and to the summary of the list. The
 * table cases feed fake replies through the real loader and derivations, while the last test
 * starts from ready facts.
 */
import { expect, test } from 'vitest'
import { guideSourcesFor, loadGuideFacts, type GuideFacts } from './guide-facts.ts'
import { buildGuideSteps, summarizeGuideSteps } from './guide-steps.ts'

/**
 * Valid replies for the client sources; a case overrides only the path it is about.
 */
const CLIENT = {
  '/publishing/planning-context': { version: 1, userId: 'me', available: true },
  '/platform-accounts': [],
  '/desktop/publish-tasks': { tasks: [] },
  '/desktop/monitor-settings': { source: 'none', configured: false },
}
const tasks = (status: string, userId = 'me') => ({
  '/desktop/publish-tasks': { tasks: [{ id: 't', userId, status }] },
})
/**
 * The status doubles as the id, so a case must not repeat one: duplicate ids are refused as an
 * invalid list.
 */
const evaluations = (...statuses: string[]) => ({
  '/brand-evaluations': { evaluations: statuses.map((status) => ({ id: status, status })) },
})

test.each<[string, string, Record<string, unknown>, string, string]>([
  ['a queued task is a start', 'client', tasks('queued'), 'publishing', 'known'],
  ['an uncertain task needs a look', 'client', tasks('uncertain'), 'publishing', 'attention'],
  ["another's task is not counted", 'client', tasks('published', 'you'), 'publishing', 'error'],
  ['no account is none', 'client', {}, 'accounts', 'empty'],
  [
    'one failure needs a look',
    'user',
    evaluations('done', 'failed'),
    'evaluation-execute',
    'attention',
  ],
  [
    'an unknown status is refused',
    'user',
    evaluations('done', 'odd'),
    'evaluation-report',
    'error',
  ],
  ['the desktop is never judged', 'user', {}, 'desktop-login', 'handoff'],
])('%s', async (_behaviour, role, replies, stepId, status) => {
  const facts: GuideFacts = {}
  const service: Record<string, unknown> = { ...CLIENT, ...replies }
  // A path without a reply gives undefined. User cases thus get error facts for the sources they
  // leave out, which doesn't touch the step under test.
  const read = async (path: string) => service[path]
  await loadGuideFacts(
    role,
    'me',
    read,
    (key, fact) => (facts[key] = fact),
    () => true,
  )
  expect(buildGuideSteps(role, facts).find(({ id }) => id === stepId)?.status).toBe(status)
})

test('steps on the desktop neither count as done nor keep the list open', () => {
  const known = Object.keys(guideSourcesFor('user')).map((key) => [
    key,
    { state: 'known', count: 3 },
  ])
  // A count of 3 is the least that finishes the brand step; the other steps need only 1.
  const steps = buildGuideSteps('user', Object.fromEntries(known) as GuideFacts)
  // Of the eight user steps, the two on the desktop stay out of `done`, yet the list is complete
  // and has no next step.
  expect(summarizeGuideSteps(steps)).toEqual({ done: 6, total: 8, complete: true, next: undefined })
})
