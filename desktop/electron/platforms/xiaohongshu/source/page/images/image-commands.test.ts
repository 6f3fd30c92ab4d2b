/*
 * Runs the image commands against a small imitation of the editor, in which a WeakMap of records
 * stands for what the model knows of each image block. A test shows the page, then prepares a
 * marker, opens the chooser, lets upload put a block in the marker's place, and confirms until the
 * image is bound. The order matters, because each command relies on the job that the earlier one
 * left on the document. Most cases then disturb the page, the model or the request and expect a
 * certain reason. The last two cover an upload dialog and the publish guard.
 */
import { expect, test } from 'vitest'
import { all } from '../../../../../page/elements.ts'
import { clicksOn, element, marker, showMarkup } from '../../../../kit/page/testing.ts'
import { findBindingStore } from '../../../shared/page/source-slots.ts'
import { sanitizeXiaohongshuImageModel } from '../../image-model.ts'
import type { SourceSpec } from '../../source-commands.ts'
import { installSourceGuard, submitTarget } from '../review-guard.ts'
import { IMAGE_COMMANDS } from './image-commands.ts'
import { readImageModel } from './model-reader.ts'
import { readSource } from './source-readback.ts'

const TITLE = '<textarea placeholder="输入标题">标题</textarea>'
const TOOLBAR = `<div class="edit-page"><div class="header"><div class="menu-items-container">
  <button class="menu-item"><svg viewBox="0 0 20 20" width="20">
  <path d="M6.91635 8.25017C6.17997 1 1 1 1 1"/><path d="M14.583 2.0835H5.41634"/></svg></button>
</div></div></div>`
// A paragraph that begins with a digit follows each marker.
const PARAGRAPHS = `<p>甲</p><p>${marker(0)}</p><p>1乙</p><p>${marker(1)}</p><p>0丙</p>`
/**
 * The text is that of the paragraphs with both markers taken out: 甲, 1乙 and 0丙 give 甲1乙0丙.
 */
const SPEC: SourceSpec = {
  title: '标题',
  text: '甲1乙0丙',
  images: [{ marker: marker(0) }, { marker: marker(1) }],
  imageKeys: [],
}

const key = (index: number) => `https://ros-preview.xhscdn.com/spectrum/${index}`
/**
 * One digit repeated 36 times has the length of a UUID, so attempt 1 is a row of 36 ones.
 */
const attemptId = (index: number) => String(index).repeat(36)
const local = (index: number) => `blob:https://creator.xiaohongshu.com/${attemptId(index)}`
/**
 * Keyed by the block element, so that a test can change what the model says without touching the
 * page, and the other way round.
 */
const records = new WeakMap<Element, { src: string; percent: number }>()
const identify = () => ({ rootId: 1, viewId: 2 })
/**
 * Awaiting a resolved promise lets the queued mutation callbacks run before the test goes on.
 */
const observed = () => Promise.resolve()

/** An editor whose model follows its page, block by block. */
function showEditor(): void {
  showMarkup(`${TOOLBAR}${TITLE}<button id="publish">发布</button>
    <div class="tiptap ProseMirror" contenteditable="true">${PARAGRAPHS}</div>`)
  const root = element('.tiptap')
  // The nodes are made anew from the page at each walk. A block with a record becomes an image
  // node and any other child a text node, and the child's index serves as its position.
  const descendants = (visit: (node: object, position: number) => void) => {
    for (const [position, block] of [...root.children].entries()) {
      const record = records.get(block)
      const node = record
        ? { type: { name: 'image' }, attrs: { imgs: [record] } }
        : { type: { name: 'text' }, isText: true, text: block.textContent }
      // The block's description is renewed together with the node, so that posBefore agrees with
      // the position after blocks have come or gone. readImage refuses the block otherwise.
      Object.assign(block, { pmViewDesc: { dom: block, posBefore: position, node } })
      visit(node, position)
    }
  }
  // The state and its doc remain the same objects throughout, so isCurrent holds even after the
  // page has changed.
  const state = { doc: { type: { name: 'doc' }, descendants } }
  const nodeDOM = (position: number) => root.children[position]
  Object.assign(root, { editor: { view: { dom: root, docView: { dom: root }, state, nodeDOM } } })
}

const model = () => sanitizeXiaohongshuImageModel(readImageModel('read-source-model', identify))
/**
 * The attempt follows the index unless it is given: request(1, 0) asks for the second image with
 * the first one's attempt.
 */
const request = (index: number, attempt = index) => ({
  marker: marker(index),
  sourceAttempt: attemptId(attempt),
  sourceSpec: SPEC,
  pageModel: model(),
})
/**
 * Each call reads the model afresh through request, as the model must show the image that has just
 * come.
 */
const confirm = (index: number, sourceDelivery = true) =>
  IMAGE_COMMANDS.imageConfirm({ ...request(index), nativeUploaded: true, sourceDelivery })
const read = (spec = {}) => readSource({ ...SPEC, ...spec, pageModel: model() })
const images = () => all<HTMLImageElement>(document, 'img')

/**
 * With openEntry false the first command only selects the marker and makes the job. The marker is
 * then deleted and the caret checked, and no chooser is opened yet.
 */
function prepare(index: number): void {
  IMAGE_COMMANDS.image({ ...request(index), openEntry: false })
  IMAGE_COMMANDS['image-prepare'](request(index))
  IMAGE_COMMANDS['image-ready'](request(index))
}

/** Opens the chooser, and does what the editor does with a file. */
function upload(index: number, { shown = local(index), stored = key(index), after = '' } = {}) {
  prepare(index)
  // Now the toolbar button is clicked, which takes the job to 'picker-opened'. An image that
  // appears in any earlier phase is refused.
  IMAGE_COMMANDS.image(request(index))
  const block = document.createElement('div')
  block.dataset.domType = 'image'
  const image = block.appendChild(new Image())
  image.src = shown
  // The test's images load nothing, so their decoded state is set by hand. currentSrc is a getter,
  // so that it follows a later change of src.
  Object.defineProperties(image, {
    currentSrc: { get: () => image.src },
    complete: { value: true },
    naturalWidth: { value: 10 },
    naturalHeight: { value: 10 },
  })
  // The model's address is signed and the upload complete, while the page still shows the local
  // preview.
  records.set(block, { src: `${stored}?sign=secret`, percent: 100 })
  // The paragraph that the deleted marker left empty is found by its br. The block goes in behind
  // it before it is removed, since it marks the place.
  element(after || '.tiptap p:has(br)').after(block)
  element('.tiptap p:has(br)').remove()
}

function bind(index: number): void {
  upload(index)
  // The first confirmation counts the first decoded read, and the one expected below makes the
  // second.
  confirm(index)
  expect(confirm(index)).toMatchObject({ editorBound: true })
}

test('images are bound on their second decoded read, and only once they were delivered', () => {
  showEditor()
  bind(0)
  upload(1)
  // Without delivery no read is counted: the next confirmation still answers with the stage of a
  // first read.
  expect(confirm(1, false)).toMatchObject({ editorBound: false, stage: 'file-assignment' })
  expect(confirm(1)).toMatchObject({ editorBound: false, stage: 'source-binding-readback' })
  expect(confirm(1)).toMatchObject({ editorBound: true, imageKeys: [key(0), key(1)] })

  expect(read({ imageKeys: [key(0), key(1)] })).toEqual({
    ready: true,
    longFormBound: true,
    bindingValid: true,
    sourceMatches: true,
    matches: false,
    imageKeys: [key(0), key(1)],
    imageCount: 2,
    markers: [],
    representations: ['local-decoded', 'local-decoded'],
    remoteDecoded: false,
    previewExactCanonical: false,
  })
  // The same keys in another order are not the same source.
  expect(read({ imageKeys: [key(1), key(0)] })).toMatchObject({ sourceMatches: false })
  // The records hold sign=secret, and none of it may appear in what leaves the page.
  expect(JSON.stringify(readImageModel('read-source-model', identify))).not.toContain('secret')
})

test("the editor's caret image in a blank line is none of the note's", () => {
  showEditor()
  // The image stands in the first paragraph, before both markers. If it were counted, the page
  // would show one image more than the model and the first binding would fail.
  element('.tiptap p').insertAdjacentHTML('beforeend', '<img class="ProseMirror-separator">')
  bind(0)
  bind(1)
  expect(read({ imageKeys: [key(0), key(1)] })).toMatchObject({ sourceMatches: true })
})

test('an image is not bound while its upload goes on, though the model names its asset', () => {
  showEditor()
  upload(0)
  // At 99 percent the row is not complete. Both confirmations wait at the same stage, so no read
  // has been counted even though the key is already known.
  records.set(element('[data-dom-type]'), { src: key(0), percent: 99 })
  const waiting = { editorBound: false, stage: 'local-preview' }
  expect([confirm(0), confirm(0)]).toMatchObject([waiting, waiting])
})

test('a preview that turns hosted between the two reads is pending, and then upgraded', () => {
  showEditor()
  bind(0)
  // The model is read before the source changes, so it still describes a local preview when the
  // page shows a hosted address. The later read() takes a new model, and the two agree again.
  const pageModel = model()
  element('img').setAttribute('src', `${key(0)}?sign=other`)
  expect(readSource({ ...SPEC, pageModel })).toMatchObject({
    reason: 'source-representation-unconfirmed',
  })
  expect(read()).toMatchObject({ ready: true, remoteDecoded: true })
})

// Each fault replaces one default of upload: the source shown, the key stored, or the place where
// the block lands.
test.each([
  ['comes without a local preview', { shown: key(1) }, 'source-not-observed'],
  ['lands elsewhere', { after: '.tiptap p:last-child' }, 'image-position-changed'],
  ['shares an asset with another', { stored: key(0) }, 'source-asset-key-duplicate'],
])('an image that %s is refused', (_case, fault, reason) => {
  showEditor()
  bind(0)
  upload(1, fault)
  expect(confirm(1)).toMatchObject({ editorBound: false, reason })
})

// Each change is made after the first image is bound. The reason must survive in the store, so the
// read and the next image command are both checked after it.
test.each<[string, () => unknown, string]>([
  ['the text', () => element('.tiptap p:last-child').append('！'), 'body-changed'],
  ['the title', () => Object.assign(element('textarea'), { value: '标 题' }), 'editor-changed'],
  ['the spec', () => read({ title: '标题！' }), 'source-mismatch'],
  ['an address', () => element('img').setAttribute('src', key(9)), 'existing-images-changed'],
  ['the images', () => element('.tiptap').append(new Image()), 'image-count-changed'],
  [
    "the model's asset",
    () => records.set(element('[data-dom-type]'), { src: key(9), percent: 100 }),
    'existing-images-changed',
  ],
  [
    'a node that is put back at once',
    () => element('[data-dom-type]').append(...images()),
    'existing-images-changed',
  ],
])('a change of %s fails the store for good', async (_case, change, reason) => {
  showEditor()
  bind(0)
  // The first wait lets the mutations of the binding itself pass, and the second hands the change
  // to the observer.
  await observed()
  change()
  await observed()
  expect(read()).toMatchObject({ ready: false, reason })
  expect(IMAGE_COMMANDS.image(request(1))).toMatchObject({ opened: false })
})

test('the marker is deleted once, and a caret that has moved opens no chooser', () => {
  showEditor()
  const clicks = clicksOn('.menu-item')
  prepare(0)
  // Preparing a second time must not delete anything more: the text below lacks only the first
  // marker and still has the second.
  IMAGE_COMMANDS['image-prepare'](request(0))
  expect(element('.tiptap').textContent).toBe(`甲1乙${marker(1)}0丙`)
  // The first job has not been accepted yet, so another marker cannot take its slot.
  expect(IMAGE_COMMANDS.image(request(1))).toMatchObject({ reason: 'image-job-pending' })

  // The caret leaves the place of the deleted marker, and the click count of 0 shows that the
  // refusal comes before the toolbar is touched.
  getSelection()?.collapse(element('.tiptap p'), 0)
  expect(IMAGE_COMMANDS.image(request(0))).toMatchObject({ reason: 'position-changed' })
  expect(clicks.count).toBe(0)
})

test('no attempt serves twice, none skips an image, and none begins on another draft', () => {
  showEditor()
  // The spec's text is 甲 where the page has 甲1乙0丙. The refusal must also leave no store behind.
  const foreign = { ...request(0), sourceSpec: { ...SPEC, text: '甲' } }
  expect(IMAGE_COMMANDS.image(foreign)).toMatchObject({ reason: 'source-mismatch' })
  expect(findBindingStore()).toBeUndefined()
  // With nothing bound, the second marker's image would skip the first.
  expect(IMAGE_COMMANDS.image(request(1))).toMatchObject({ reason: 'attempt-mismatch' })
  bind(0)
  expect(IMAGE_COMMANDS.image(request(1, 0))).toMatchObject({ reason: 'attempt-mismatch' })
})

test("the warm-up's counts leave the page only for this draft's own images", () => {
  showEditor()
  bind(0)
  bind(1)
  // One loaded and one pending make the two expected, so this report is consistent.
  const report = {
    bound: true,
    ...identify(),
    imageKeys: [key(0), key(1)],
    ready: true,
    complete: false,
    loadedCount: 1,
    pendingCount: 1,
    failedCount: 0,
    expectedCount: 2,
    allowPublish: false,
  }
  const readWith = (told: object) =>
    readImageModel('source-previews-state', identify, () => ({ ...report, ...told }))
  // Equality with the plain report shows that the extra address has been dropped.
  expect(readWith({ address: 'secret' })).toEqual(report)
  // Each lie breaks one rule: the order of the keys, completeness with an image still pending, or
  // the sum, as 1 loaded, 1 pending and 1 failed are more than the 2 expected.
  for (const lie of [{ imageKeys: [key(1), key(0)] }, { complete: true }, { failedCount: 1 }]) {
    expect(readWith(lie)).toEqual({ bound: false, images: [] })
  }
})

test("an upload dialog's new image is inserted at the marker, also behind a caret's image", () => {
  const blankLine = '<p><img class="ProseMirror-separator" alt=""><br></p>'
  // The body lacks the tiptap classes and there is no toolbar, so the job takes the dialog's way.
  showMarkup(`${TITLE}<div contenteditable="true">${blankLine}${PARAGRAPHS}</div>
    <div role="dialog"><h2>图片</h2><input type="file" accept="image/*"><button>插入</button></div>`)
  const ask = { marker: marker(0), nativeUploaded: true }
  const picture = () =>
    Object.defineProperties(new Image(10, 10), {
      currentSrc: { value: key(0) },
      naturalWidth: { value: 10 },
    })
  // The insert button acts as an editor would: it replaces the selection, which the image command
  // has put on the marker.
  element('button').addEventListener('click', () => {
    const place = getSelection()?.getRangeAt(0)
    place?.deleteContents()
    place?.insertNode(picture())
  })

  expect(IMAGE_COMMANDS.image(ask)).toEqual({ opened: true })
  const offer = { ...ask, uploadId: attemptId(7), openEntry: true }
  expect(IMAGE_COMMANDS.imageUpload(offer)).toEqual({ inputReady: true })
  // The dialog shows no new image yet, so there is nothing to insert. The next confirmation finds
  // one and has it inserted, and the one after that finds it in the body.
  expect(IMAGE_COMMANDS.imageConfirm(ask)).toMatchObject({ reason: 'upload-pending' })
  element('[role="dialog"]').append(picture())
  expect(IMAGE_COMMANDS.imageConfirm(ask)).toMatchObject({ inserted: true })
  expect(IMAGE_COMMANDS.imageConfirm(ask)).toMatchObject({ confirmed: true, imageKeys: [key(0)] })
})

// Last: the guard's listener stays on the document.
test('the source editor never publishes a bound draft, whatever the host permits', () => {
  showEditor()
  bind(0)
  bind(1)
  // The sources are made hosted first, so that local previews cannot be what holds the publishing
  // back.
  for (const [index, image] of images().entries()) image.src = key(index)
  const expected = { ...SPEC, imageKeys: [key(0), key(1)], nonce: 'n', declareAI: false }
  const clicks = clicksOn('#publish')
  installSourceGuard({ ...expected, allowConfirm: true })
  element('#publish').click()
  expect([clicks.count, submitTarget(expected)]).toEqual([
    0,
    { ready: false, reason: 'source-only' },
  ])
})
