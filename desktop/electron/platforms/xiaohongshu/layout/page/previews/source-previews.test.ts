/*
 * Drives the preview command on a test page with a bound draft and checks what it answers.
 * openDraft gives each case a new page, the parts of its draft and shorthands for the two
 * commands. One table changes the draft before begin, the other between begin and state, because
 * the two stages refuse with different reasons. The remaining tests cover the order of calls and
 * an image's move from its local to its hosted address.
 */
import { expect, test } from 'vitest'
import { BINDING_ID, BLOB, KEY, OTHER_ID, SOURCE_EDITOR, TestPage } from '../testing.ts'
import previews from './source-previews.page.ts?page'

const REQUEST = { bindingId: BINDING_ID, title: '标题', text: '甲乙', imageKeys: [KEY] }
const COUNTS = { loadedCount: 1, pendingCount: 0, failedCount: 0, expectedCount: 1 }
/**
 * Serves twice, as PENDING does: as the expected answer and, spread into the page model, as the
 * input.
 */
const LOADED = { ready: true, complete: true, ...COUNTS, allowPublish: false }
const PENDING = { ...LOADED, complete: false, loadedCount: 0, pendingCount: 1 }

function openDraft() {
  const page = new TestPage(previews, SOURCE_EDITOR)
  return {
    page,
    ...page.bindDraft(),
    begin: (changes = {}) => page.run('source-previews-begin', { ...REQUEST, ...changes }),
    // Later spreads win, so a case names only the members that differ from a fully loaded model.
    state: (changes = {}, bindingId = BINDING_ID) => {
      const pageModel = {
        bound: true,
        rootId: 1,
        viewId: 2,
        imageKeys: [KEY],
        ...LOADED,
        ...changes,
      }
      return page.run('source-previews-state', { bindingId, pageModel })
    },
  }
}

type Draft = ReturnType<typeof openDraft>

test("only a sound begin uses up the document's attempt, and the counts then follow the model", () => {
  const { begin, state } = openDraft()
  expect(state().reason).toBe('previews-not-begun')
  // Refused as input, before there is a slot, so the next begin still counts as the first.
  expect(begin({ imageKeys: [`${KEY}?sign=1`] }).reason).toBe('invalid-input')
  expect(begin()).toEqual(PENDING)
  expect(begin().reason).toBe('begin-consumed')
  // The order matters: LOADED before PENDING would be a falling count.
  expect([state(PENDING), state()]).toEqual([PENDING, LOADED])
})

test('a begin for other images than the bound ones fails for good', () => {
  const { begin } = openDraft()
  // The second begin is correct, yet it gets the first one's reason from the latch.
  const reasons = [begin({ imageKeys: [`${KEY}-other`] }).reason, begin().reason]
  expect(reasons).toEqual(['source-unconfirmed', 'source-unconfirmed'])
})

test.each<[string, (draft: Draft) => unknown]>([
  [
    'a guard that names no permission',
    ({ review }) => Reflect.deleteProperty(review.expected, 'allowConfirm'),
  ],
  ['a guard whose permission was used', ({ review }) => (review.consumed = true)],
  ['a preview that no browser has named', ({ entry }) => (entry.blob = BLOB.replaceAll('-', '2'))],
])('with %s the warm-up never begins', (_name, change) => {
  const draft = openDraft()
  change(draft)
  expect(draft.begin().reason).toBe('source-unconfirmed')
})

test.each<[string, (draft: Draft) => unknown, string]>([
  ['another binding', ({ state }) => state({}, OTHER_ID), 'binding-mismatch'],
  ['a count that falls', ({ state }) => [state(), state(PENDING)], 'preview-model-regressed'],
  [
    'a model that tells an address',
    ({ state }) => state({ previewUrl: KEY }),
    'preview-model-invalid',
  ],
  [
    'a model of another editor',
    ({ state }) => state({ viewId: 3 }),
    'preview-model-binding-changed',
  ],
  ['an opened guard', ({ review }) => (review.expected.allowConfirm = true), 'guard-changed'],
  ['a failed store', ({ store }) => (store.failed = 'any'), 'source-binding-changed'],
  ['a changed paragraph', ({ page }) => page.add('p', '丙'), 'source-text-changed'],
  ['an image more', ({ page }) => page.add('p', '<img>'), 'source-images-changed'],
  ['an image made anew', ({ page }) => page.remount('img'), 'source-images-changed'],
  [
    'another picture',
    ({ page }) => (page.find('img').dataset.src = `${KEY}-other`),
    'source-images-changed',
  ],
  [
    'a frame in the text',
    ({ page }) => page.add('p', '<iframe></iframe>'),
    'source-structure-changed',
  ],
  [
    'a layout that has begun',
    ({ page }) => page.add('body', '<div class="edit-page edit-page-new"></div>'),
    'layout-already-present',
  ],
])('%s ends the warm-up', (_name, change, reason) => {
  const draft = openDraft()
  // Comes before the change, so the reason is that of a broken binding and not of a failed begin.
  draft.begin()
  change(draft)
  expect(draft.state()).toEqual({ ready: false, reason, allowPublish: false })
})

test('an image may go from its local preview to the hosted address, but not back', () => {
  const { page, begin, state } = openDraft()
  begin()
  // The same asset key with a query added counts as the hosted form of the bound image.
  page.find('img').dataset.src = `${KEY}?sign=1`
  expect(state()).toEqual(LOADED)
  page.find('img').dataset.src = BLOB
  expect(state().reason).toBe('source-images-changed')
})
