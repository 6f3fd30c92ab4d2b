import { expect, onTestFinished, test, vi } from 'vitest'
import { element } from '../../../kit/page/testing.ts'
import enterManualMode from '../../../../publishing/window/page/enter-manual-mode.page.ts'
import { cardAddress, FIELDS, NONCE } from '../testing.ts'
import { PublishGuard } from './publish-guard.ts'
import releaseForPerson from './release.page.ts'
import reopenForPerson from './reopen.page.ts'
import { showForm } from './testing.ts'
import witnessPublishEvent from './witness.page.ts'

const image = (src: string) => ({ src, currentSrc: src, naturalWidth: 30, naturalHeight: 40 })
const cardsOf = (...indexes: number[]) => indexes.map(cardAddress).map(image)
const title = () => element('input') as HTMLInputElement

function guardForm() {
  showForm()
  vi.useFakeTimers({ toFake: ['Date', 'setTimeout', 'clearTimeout'] })
  const guard = new PublishGuard()
  guard.listen()
  onTestFinished(() => {
    guard.revoke('permit-revoked')
    vi.useRealTimers()
  })
  const arm = (changes = {}, validMs = 10_000) => {
    const expected = { ...FIELDS, cards: cardsOf(0, 1, 2), ...changes }
    guard.arm({ nonce: NONCE, expiresAt: Date.now() + validMs, expected })
    return guard.status()
  }
  return { guard, arm }
}

/** Whether the platform's own listener hears the event. */
function publishes(target = element('xhs-publish-btn')): boolean {
  const listener = vi.fn()
  target.addEventListener('publish', listener)
  target.dispatchEvent(new CustomEvent('publish', { bubbles: true, composed: true }))
  return listener.mock.calls.length > 0
}

function typeTitle(value: string): void {
  title().value = value
  title().dispatchEvent(new InputEvent('input', { bubbles: true }))
}

test('one event passes under a permit, none before or after it', () => {
  const { guard, arm } = guardForm()
  expect(publishes()).toBe(false)
  expect(arm()).toMatchObject({ allowPublish: true, lastBlockReason: 'publish-blocked' })
  element('.img-container').append(document.createElement('span'))
  expect([publishes(), publishes()]).toEqual([true, false])

  guard.revoke('permit-revoked')
  expect(arm().allowPublish).toBe(false)
  expect(guard.intent()).toEqual({
    nonce: NONCE,
    consumed: true,
    revoked: false,
    armed: false,
    blockedEvents: 2,
    reason: 'publish-consumed',
  })
})

test.each([
  ['passes', FIELDS.title, { consumed: true, nonce: NONCE }],
  ['is stopped', '别的', { revoked: true, nonce: null }],
])(
  'the witness tells unasked of an event that %s under a permit',
  async (_fate, value, verdict) => {
    const { guard, arm } = guardForm()
    const witness = witnessPublishEvent(null, () => guard.intent())
    publishes()
    await Promise.resolve()
    arm()
    title().value = value
    publishes()
    expect(await witness).toMatchObject(verdict)
  },
)

test.each([
  ['another title', { title: '别的' }, 'final-snapshot-unconfirmed'],
  ['its lines run together', { caption: '第一行第二行' }, 'final-snapshot-unconfirmed'],
  ['a topic less', { topics: ['春日'] }, 'final-snapshot-unconfirmed'],
  ['no declaration', { declareAI: false }, 'final-snapshot-unconfirmed'],
  ['swapped cards', { cards: cardsOf(1, 0, 2) }, 'final-snapshot-unconfirmed'],
  ['a card more', { cards: cardsOf(0, 1, 2, 3) }, 'final-snapshot-unconfirmed'],
  ['one card twice', { cards: cardsOf(0, 0, 2) }, 'invalid-arm'],
  ['a card from elsewhere', { cards: [image('https://example.com/card')] }, 'invalid-arm'],
])('a permit for a note with %s spends the one arming', (_difference, changes, reason) => {
  const { arm } = guardForm()
  arm(changes)
  expect(arm()).toMatchObject({ allowPublish: false, reason })
  expect(publishes()).toBe(false)
})

test('a permit of more than ten seconds is refused', () => {
  expect(guardForm().arm({}, 10_001).reason).toBe('invalid-arm')
})

type Row = [string, string, (guarded: ReturnType<typeof guardForm>) => unknown]
const CHANGED = 'final-snapshot-changed'

test.each<Row>([
  ['a title set by script', CHANGED, () => (title().value = '别的')],
  ['a letter typed and deleted', CHANGED, () => ['别的', FIELDS.title].forEach(typeTitle)],
  [
    'a caption changed and restored',
    CHANGED,
    () => {
      const line = element('.tiptap p').firstChild as Text
      line.data = '别的'
      line.data = '第一行'
    },
  ],
  ['a card taken out and put back', CHANGED, () => element('.flex-list').prepend(element('.pr'))],
  [
    'an image swapped and restored',
    CHANGED,
    () => {
      element('.pr img').setAttribute('src', 'data:,')
      element('.pr img').removeAttribute('src')
    },
  ],
  ['a topic hidden', CHANGED, () => (element('.tiptap-topic').hidden = true)],
  [
    'a card that uploads again',
    CHANGED,
    () => element('.format-img').classList.add('processing-container'),
  ],
  [
    'a clock that has passed the permit',
    'permit-expired',
    () => vi.setSystemTime(Date.now() + 10_000),
  ],
  ['a second permit', 'arm-consumed', ({ arm }) => arm()],
  ['an event from elsewhere', 'publish-event-unconfirmed', () => publishes(title())],
  [
    'another address',
    'binding-changed',
    () => {
      const { href } = location
      history.replaceState(null, '', '#elsewhere')
      onTestFinished(() => history.replaceState(null, '', href))
    },
  ],
])('after %s the click is stopped', (_change, reason, change) => {
  const guarded = guardForm()
  expect(guarded.arm().allowPublish).toBe(true)
  change(guarded)
  expect(publishes()).toBe(false)
  expect(guarded.guard.intent()).toMatchObject({ revoked: true, nonce: null, reason })
})

test('a person publishes once, and what the task holds, until the page is theirs', () => {
  guardForm()
  releaseForPerson({ ...FIELDS, cards: cardsOf(0, 1, 2) })
  typeTitle('别的')
  const outcomes = [publishes()]
  typeTitle(FIELDS.title)
  outcomes.push(publishes(), publishes())
  expect(outcomes).toEqual([false, true, false])
  expect(document.body.textContent).toContain('避免重复发布')

  expect([reopenForPerson(false), publishes()]).toEqual([false, false])
  const challenge = document.createElement('dialog')
  document.body.append(challenge)
  challenge.showModal()
  vi.setSystemTime(Date.now() + 30_000)
  expect([reopenForPerson(null), publishes()]).toEqual([false, false])
  challenge.remove()
  vi.setSystemTime(Date.now() + 30_000)
  expect([reopenForPerson(null), publishes()]).toEqual([true, false])
  expect([reopenForPerson(false), publishes(), publishes()]).toEqual([true, true, false])
  vi.setSystemTime(Date.now() + 30_000)
  expect([reopenForPerson(false), reopenForPerson(true), publishes()]).toEqual([true, false, false])

  enterManualMode({ mayBeSent: false })
  typeTitle('别的')
  expect(publishes()).toBe(false)
  expect(document.body.textContent).toContain('再次点击会重复发布')
  vi.setSystemTime(Date.now() + 6000)
  expect(publishes()).toBe(true)
})
