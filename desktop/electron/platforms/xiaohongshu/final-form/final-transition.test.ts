import { expect, test } from 'vitest'
import { layoutEvidence } from '../layout/proof/testing.ts'
import { createXiaohongshuFinalTransition } from './final-transition.ts'
import { cardAddress, CLOSED_GUARD, FIELDS, finalForm } from './testing.ts'

const BOUND = { documentBinding: 'run-1', guard: CLOSED_GUARD }
const GOOD = finalForm()
const UNREAD = { ready: false }
const LOADING = finalForm({ host: { ...GOOD.host, submitLoading: true } })
const showing = (src: string) => finalForm({}, { src, currentSrc: src })

function create(finalFields = FIELDS, now = () => 0) {
  const context = { finalFields, documentBinding: 'run-1', deadline: 100, now }
  return createXiaohongshuFinalTransition({ ...layoutEvidence(), ...context })
}

function afterNext(now?: () => number) {
  const transition = create(FIELDS, now)
  const { nextToken } = transition.begin(BOUND)
  transition.confirmNext({ ...BOUND, nextToken, clicked: true })
  let readOrdinal = 0
  const read = (form: object, changes = {}) =>
    transition.observe({ ...BOUND, readOrdinal: ++readOrdinal, finalForm: form, ...changes })
  return { transition, read }
}

test('an unfinished form is waited for, and only two matches in a row verify it', () => {
  const { transition, read } = afterNext()
  const forms = [
    UNREAD,
    finalForm({}, { uploadState: 'pending' }),
    finalForm({}, { complete: false }),
    finalForm({ topics: ['出游', '春日'] }),
    finalForm({ ai: { selected: true, menuOpen: true } }),
    GOOD,
    LOADING,
    finalForm({ caption: '第一行\r\n第二行' }),
  ]
  expect(forms.map((form) => read(form).reason)).toEqual([
    'final-dom-unconfirmed',
    'final-upload-pending',
    'final-decode-pending',
    'final-fields-required',
    'final-fields-required',
    'fresh-final-read-required',
    'final-control-unconfirmed',
    'fresh-final-read-required',
  ])
  expect(transition.getReviewInput(BOUND)).toBeUndefined()

  expect(read(GOOD)).toMatchObject({ finalUiVerified: true, observedCardCount: 3 })
  expect(JSON.stringify(transition.getReviewInput(BOUND)?.finalForm)).toBe(JSON.stringify(GOOD))
  const withoutForm = { ...BOUND, guard: { ...CLOSED_GUARD, hostState: 'absent' } }
  expect(transition.getReviewInput(withoutForm)).toBeUndefined()
})

test.each([
  ['final-upload-failed', [finalForm({}, { uploadState: 'failed' })]],
  ['final-card-count-mismatch', [finalForm({ cardCount: 2, cards: GOOD.cards.slice(0, 2) })]],
  ['final-card-identity-unconfirmed', [finalForm({}, { srcset: true })]],
  ['final-card-identity-unconfirmed', [showing('https://example.com/card')]],
  ['duplicate-final-card', [showing(`${cardAddress(0)}?sign=2`)]],
  ['invalid-final-observation', [finalForm({ allowPublish: true })]],
  ['invalid-final-observation', [finalForm({ extra: 1 })]],
  ['invalid-final-observation', [finalForm({}, { number: 4 })]],
  ['invalid-final-observation', [Object.defineProperty(finalForm(), 'title', { get: () => '' })]],
  ['final-dom-changed', [GOOD, UNREAD]],
  ['final-cards-changed', [GOOD, showing(cardAddress(7))]],
  ['final-cards-changed', [GOOD, finalForm({}, { uploadState: 'pending' })]],
  ['final-decode-changed', [GOOD, finalForm({}, { complete: false })]],
  ['final-fields-changed', [GOOD, GOOD, finalForm({ title: '别的' })]],
  ['final-control-changed', [GOOD, GOOD, LOADING]],
])('%s is final (%#)', (reason, forms) => {
  const { transition, read } = afterNext()
  for (const form of [...forms, GOOD, GOOD]) read(form)
  expect(transition.getReviewInput(BOUND)).toBeUndefined()
  expect(transition.cancel()).toMatchObject({ phase: 'rejected', reason })
})

test.each([
  ['read-replayed', { readOrdinal: 1 }, 0],
  ['document-changed', { documentBinding: 'run-2' }, 0],
  ['final-guard-unavailable', { guard: { ...CLOSED_GUARD, allowPublish: true } }, 0],
  ['transition-expired', {}, 100],
])('a second read does not count: %s', (reason, changes, later) => {
  let time = 0
  const { read } = afterNext(() => time)
  read(GOOD)
  time = later
  expect(read(GOOD, changes)).toMatchObject({ phase: 'rejected', reason })
})

test('Next is granted once, and confirmed only with its token', () => {
  const transition = create()
  expect([1, 2].map(() => transition.begin(BOUND).nextAttempt)).toEqual([true, false])
  const confirmed = transition.confirmNext({ ...BOUND, nextToken: 'other', clicked: true })
  expect(confirmed.reason).toBe('next-action-unconfirmed')
})

test('fields with another title than the laid-out one are refused', () => {
  expect(() => create({ ...FIELDS, title: '别的' })).toThrow('Invalid final transition context')
})
