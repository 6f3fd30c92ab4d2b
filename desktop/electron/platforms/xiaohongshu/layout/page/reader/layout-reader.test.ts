/*
 * Each test builds a small page that the reader accepts, appends one piece of markup to it and
 * runs the reader inside that page. Since the base page is readable, whatever the answer shows
 * beyond it comes from the added piece. The first tests pin the exact content that is read, then
 * one table lists additions that the cover tolerates, and the last pairs additions with the reason
 * for which they are refused. The selectors decide where a piece lands, so a change to the shared
 * layout markup can move a case to another check.
 */
import { expect, test } from 'vitest'
import { KEY, LAYOUT, TestPage } from '../testing.ts'
import reader from './layout-reader.page.ts?page'

const COVER = '.cover-container'
const EDITOR = '.tiptap'
const PARAGRAPH = '[data-dom-type="paragraph"]'
/**
 * Imitates a second copy of the title, one `title-line` for each argument. It has no
 * `data-dom-type`, and its style decides whether it paints.
 */
const copy = (style: string, ...lines: string[]) =>
  `<div class="title-wrap _fake" style="${style}">${lines.map((line) => `<div class="title-line"><span>${line}</span></div>`).join('')}</div>`

/**
 * The piece becomes the last child of the first element that matches the selector. Every call
 * makes a new page, so cases can't affect each other.
 */
function readWith(selector: string, markup: string) {
  const page = new TestPage(reader, LAYOUT)
  page.add(selector, markup)
  return page.run('layout-read')
}

test('cards are read whole, in plain items and in those that a theme has wrapped', () => {
  const wrapped = `<div data-node-view-wrapper class="node-wrapper-paragraph">
    <div class="layout paragraph-container" data-dom-type="text">
      <div data-node-view-content data-dom-type="paragraph"><br class="ProseMirror-trailingBreak"></div>
    </div></div>`
  // These are the sizes that the test page gives its images, not those of a real picture.
  const size = { naturalWidth: 10, naturalHeight: 10 }
  // The wrapped paragraph is appended to the editor, so it comes third, after the text and the
  // image of the base page. Its lone trailing break counts as no text, while the space after 甲 is
  // kept.
  const items = [
    { kind: 'text', text: '甲 ' },
    { kind: 'image', src: KEY, currentSrc: KEY, complete: true, ...size, srcset: false },
    { kind: 'text', text: '' },
  ]
  expect(readWith(EDITOR, wrapped)).toEqual({
    ready: true,
    version: 1,
    complete: true,
    totalCards: 2,
    cards: [
      { index: 0, kind: 'cover', title: '一二三', author: '', summary: '', decorations: [] },
      { index: 1, kind: 'body', items },
    ],
  })
})

// The markup is added behind the 甲 and its space that the paragraph already holds. The nested bold
// text joins on directly, the plain break becomes a line feed, the link gives only its text and
// the trailing break gives nothing.
test('what is marked, linked or broken in a paragraph is read as its text', () => {
  const marked =
    '<b>乙<em>丙</em></b><br><a href="https://a.cn">丁</a><br class="ProseMirror-trailingBreak">'
  expect(readWith(PARAGRAPH, marked)).toMatchObject({
    cards: [{ kind: 'cover' }, { items: [{ text: '甲 乙丙\n丁' }, { kind: 'image' }] }],
  })
})

// The title here is 一二三. A hidden copy passes if it repeats one line, as 二 does, or the beginning,
// as 一二 does.
test.each([
  ['a transparent element with text', '<p style="opacity: 0">作者</p>'],
  [
    'an empty summary',
    '<div class="summary"><div class="text" data-dom-type="summary"></div></div>',
  ],
  ['plain shapes', '<svg class="bg"><g><rect fill="red"/></g></svg>'],
  ['a hidden measure of one title line', copy('visibility: hidden', '二')],
  ['a hidden measure of how the title begins', copy('opacity: 0', '一二')],
])('the cover may hold %s', (_name, markup) => {
  expect(readWith(COVER, markup).ready).toBe(true)
})

// The reason matters as much as the refusal, for it shows which check caught the addition. The
// third card makes three children against a total of 2, and the 0 added to the page number turns
// 2/2 into 2/20.
test.each([
  ["an author's name", COVER, '<div>作者</div>', 'cover-extra-content'],
  [
    'text that is hidden only from screen readers',
    COVER,
    '<div aria-hidden="true">作者</div>',
    'cover-extra-content',
  ],
  [
    'visible text in an invisible parent',
    COVER,
    '<div style="visibility: hidden"><span style="visibility: visible">作者</span></div>',
    'cover-extra-content',
  ],
  [
    'a shape filled with a picture',
    COVER,
    '<svg class="bg"><rect fill="URL (#a)"/></svg>',
    'cover-extra-content',
  ],
  ['a cover picture', COVER, '<div data-dom-type="cover"></div>', 'unknown-semantic-node'],
  [
    'a reading time',
    COVER,
    '<div class="no-img-reading-stats" data-dom-type="stats">2 分钟</div>',
    'unknown-semantic-node',
  ],
  ['a measure that paints', COVER, copy('', '一'), 'cover-title'],
  ['a measure of something else', COVER, copy('opacity: 0', '二三'), 'cover-title'],
  [
    'a background picture',
    '.editor-item',
    '<div style="background-image: linear-gradient(red, blue)"></div>',
    'unknown-semantic-node',
  ],
  [
    'text from a style sheet',
    'body',
    `<style>${PARAGRAPH}::after { content: '推广' }</style>`,
    'unknown-semantic-node',
  ],
  ['a button inside a paragraph', PARAGRAPH, '<button>推广</button>', 'unknown-semantic-node'],
  ['hidden bold text', PARAGRAPH, '<b style="opacity: 0">推广</b>', 'unknown-semantic-node'],
  ['bold text with a picture', PARAGRAPH, '<b><img></b>', 'unknown-semantic-node'],
  ['text beside a paragraph', '[data-dom-type="text"]', '推广', 'unknown-semantic-node'],
  ['text between the items', EDITOR, '推广', 'unknown-semantic-node'],
  [
    'an item of another kind',
    EDITOR,
    '<div data-node-view-wrapper data-dom-type="quote">推广</div>',
    'unknown-semantic-node',
  ],
  [
    'a paragraph without a size',
    'body',
    `<style>${PARAGRAPH} { height: 0 }</style>`,
    'card-hidden',
  ],
  [
    "an image's description",
    '.resizable-image-container',
    '<span data-dom-type="desc">推广</span>',
    'image-structure',
  ],
  ['a second image in one item', '.resizable-image-container', '<img>', 'image-structure'],
  [
    'a card more than the total says',
    '.editor-cards-wrapper',
    '<div class="card-outer-container"></div>',
    'total-mismatch',
  ],
  ['a second total', '.slider-pagination', '<div class="desc">共3张</div>', 'total-ambiguous'],
  ['a wrong page number', '.card-outer-container .card-page', '0', 'card-order'],
  ['something foreign among the cards', '.editor-container', '<div></div>', 'layout-structure'],
])('%s is refused', (_name, selector, markup, reason) => {
  // Compares the whole answer, so a refusal that also carried some of the cards would fail.
  expect(readWith(selector, markup)).toEqual({ ready: false, reason })
})
