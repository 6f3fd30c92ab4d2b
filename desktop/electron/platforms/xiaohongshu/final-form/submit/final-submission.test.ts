import { expect, test } from 'vitest'
import type { PublicationObserver } from '../../publication/publication-contract.ts'
import { FIELDS, finalForm, HREF, NONCE } from '../testing.ts'
import { FinalSubmission } from './final-submission.ts'
import type { FinalContext } from './hand-off.ts'

const BOUNDARY = ['observe 1', 'permission']
const RENEWED = [...BOUNDARY, 'end 1', 'observe 2']

function verifiedWindow() {
  const review = { finalFields: FIELDS, finalForm: finalForm() }
  const context = { review, receipt: {}, href: HREF } as FinalContext
  const state = {
    acts: [] as string[],
    context: context as FinalContext | undefined,
    receipt: context.receipt as FinalContext['receipt'] | undefined,
    href: HREF,
    form: finalForm(),
    hasButton: true,
    observes: true,
    isConsumed: true,
    requestCount: 0,
    meanwhile: (): unknown => undefined,
  }
  const note = (act: string) => state.acts.push(act) > 0
  let observers = 0
  const attachObserver = () => {
    const id = ++observers
    return {
      begin: async () => ({ started: note(`observe ${id}`) && state.observes }),
      snapshot: () => ({ requestCount: state.requestCount }),
      acceptIntent: () => note(`intent ${id}`),
      dispose: () => note(`end ${id}`),
    } as unknown as PublicationObserver
  }
  const isDestroyed = () => false
  const webContents = { isDestroyed, executeJavaScriptInIsolatedWorld: async () => note('release') }
  const submission = new FinalSubmission({
    browser: {
      window: { isDestroyed, webContents } as never,
      url: () => state.href,
      command: async () => state.form,
      focus: () => note('focus'),
    },
    signal: new AbortController().signal,
    finalContext: () => state.context,
    generation: {
      receipt: () => state.receipt,
      transaction: () => ({ receipt: state.receipt }) as never,
    },
    submitter: {
      inspect: async () => ({ ready: state.hasButton, reason: 'debugger-unavailable' }) as never,
      click: async () => ({ clicked: note('click') && state.isConsumed }) as never,
    },
    attachObserver,
  })
  const beforeSubmit = async () => note('permission') && state.meanwhile()
  return { state, submission, request: { beforeSubmit, nonce: NONCE } }
}

type State = ReturnType<typeof verifiedWindow>['state']

test.each([
  ['submit', true, ['click', 'intent 2']],
  ['submit', false, ['click']],
  ['release', true, ['intent 2', 'release', 'focus']],
] as const)(
  '%s works with an observer that began after the wait for the permission (consumed: %s)',
  async (way, isConsumed, acts) => {
    const { state, submission, request } = verifiedWindow()
    state.isConsumed = isConsumed
    await submission[way](request)
    expect(state.acts).toEqual([...RENEWED, ...acts])
  },
)

test.each<[string, string, string[], (state: State) => unknown]>([
  ['no hand-off', 'XHS_GENERATION_UNCONFIRMED', [], (state) => (state.context = undefined)],
  [
    'a withdrawn generation',
    'XHS_GENERATION_UNCONFIRMED',
    [],
    (state) => (state.receipt = undefined),
  ],
  ['another address', 'XHS_GENERATION_UNCONFIRMED', [], (state) => (state.href += '#left')],
  [
    'no observer',
    'XHS_PUBLICATION_OBSERVER_UNAVAILABLE',
    ['observe 1'],
    (state) => (state.observes = false),
  ],
  [
    'no observer after the wait',
    'XHS_PUBLICATION_OBSERVER_UNAVAILABLE',
    RENEWED,
    (state) => (state.meanwhile = () => (state.observes = false)),
  ],
  [
    'a post during the wait',
    'XHS_PUBLICATION_OBSERVER_UNAVAILABLE',
    BOUNDARY,
    (state) => (state.meanwhile = () => (state.requestCount = 1)),
  ],
  [
    'an edit during the wait',
    'XHS_FINAL_FORM_CHANGED',
    RENEWED,
    (state) => (state.meanwhile = () => (state.form = finalForm({ caption: '别的' }))),
  ],
  [
    'a second generation during the wait',
    'XHS_FINAL_FORM_CHANGED',
    RENEWED,
    (state) => (state.meanwhile = () => (state.receipt = undefined)),
  ],
])('with %s nothing is clicked or released', async (_trouble, code, acts, arrange) => {
  for (const way of ['submit', 'release'] as const) {
    const { state, submission, request } = verifiedWindow()
    arrange(state)
    await expect(submission[way](request)).rejects.toMatchObject({ code })
    expect(state.acts).toEqual(acts)
  }
})

test.each<['submit' | 'release', string, (state: State) => unknown]>([
  ['submit', 'XHS_FINAL_TARGET_UNCONFIRMED', (state) => (state.hasButton = false)],
  ['release', 'XHS_FINAL_FORM_CHANGED', (state) => (state.form = finalForm({ title: '别的' }))],
])('%s fails with %s before the permission is spent', async (way, code, arrange) => {
  const { state, submission, request } = verifiedWindow()
  arrange(state)
  await expect(submission[way](request)).rejects.toMatchObject({ code })
  expect(state.acts).toEqual([])
})
