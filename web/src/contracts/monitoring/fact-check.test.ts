/*
 * Checks that a valid fact check survives parsing unchanged, and that a single malformed part
 * rejects all of it. The fixtures are already in the parser's output form, so the same values
 * serve as input and as expectation.
 */
import { expect, test } from 'vitest'
import { factCheckFlags, observationsById, parseFactCheck } from './fact-check.ts'

/**
 * The empty members equal the parser's defaults, which lets a parsed contact match its fixture
 * strictly.
 */
const contact = (kind: string, verdict: string) => ({
  kind,
  verdict,
  declaredValue: '',
  foundValues: [] as string[],
  snippet: '',
})

/**
 * The contacts stand in the order that the parser produces; only the mismatch has a reason.
 */
const observation = {
  observationId: 'o1',
  questionId: 'q1',
  engine: 'doubao',
  contacts: [
    { ...contact('phone', 'mismatch'), foundValues: ['400-1'], reason: 'different-value' },
    contact('wechat', 'not-declared'),
    contact('website', 'match'),
  ],
  brandName: {
    verdict: 'variant',
    declaredName: '品牌',
    variants: [{ value: '品排', snippet: '…品排…' }],
  },
  citations: { verdict: 'unattributed', ownCount: 0, thirdPartyCount: 1, unknownCount: 2 },
}

const factCheck = {
  factCheckVersion: 3,
  observations: [observation],
  summary: {
    checkedCount: 1,
    contactMismatchCount: 1,
    brandVariantCount: 1,
    unattributedCount: 1,
  },
}

test('a check comes through whole, its contacts always in the same order', () => {
  const [phone, wechat, website] = observation.contacts
  // The contacts come in reverse, and wechat gets a reason although it is no mismatch. Parsing
  // must undo both.
  const shuffled = { ...observation, contacts: [website, { ...wechat, reason: 'other' }, phone] }
  const checked = parseFactCheck({ ...factCheck, observations: [shuffled] })
  expect(checked).toStrictEqual(factCheck)
  const found = observationsById(checked).get('o1')!
  expect(factCheckFlags(found)).toEqual([
    'contact-mismatch',
    'brand-variant',
    'citations-unattributed',
  ])
})

test('without a check there are no observations', () => {
  expect(observationsById(null).size).toBe(0)
})

/**
 * The first observation stays valid, so a null result shows that one bad neighbour is enough to
 * reject the check.
 */
const withObservation = (change: object) => ({
  ...factCheck,
  observations: [observation, { ...observation, ...change }],
})

// In the case of the repeated contact the list has three entries, but wechat and website are
// absent.
test.each([
  ['another version', { ...factCheck, factCheckVersion: 2 }],
  ['an answer without identifier', withObservation({ observationId: '' })],
  ['two contacts', withObservation({ contacts: observation.contacts.slice(1) })],
  ['a contact twice', withObservation({ contacts: Array(3).fill(observation.contacts[0]) })],
  ['an unknown verdict', withObservation({ brandName: { verdict: 'perhaps' } })],
  [
    'a variant that is empty',
    withObservation({ brandName: { ...observation.brandName, variants: [{ value: '' }] } }),
  ],
  ['a count below zero', { ...factCheck, summary: { ...factCheck.summary, checkedCount: -1 } }],
])('%s hides the whole check', (_what, value) => {
  expect(parseFactCheck(value)).toBeNull()
})
