/*
 * Checks the rules of the design model without rendering anything: the mending and locking of
 * layouts, the moves of modules, the age of knowledge and the choice of images. The tests share
 * one small design and build their replies through the real reader, so its defaults are exercised
 * too.
 */
import { expect, test } from 'vitest'
import { contentSectionLayout, withLayout, zoneNeighbour } from './content-layout.ts'
import { readDesignReply } from './design-reply.ts'
import { movedSections, type WebsiteDesign } from './design.ts'
import { designImageChoices, usesMissingImage } from './image-references.ts'
import { staleKnowledge } from './knowledge-freshness.ts'

/**
 * Cites knowledge "k", the id that the replies below use to link the module with its knowledge.
 */
const section = { kind: 'text', title: '', body: '', sourceIds: ['k'] }
/**
 * Two pages of three modules each, so that "home" and another page can be compared under the same
 * moves.
 */
const design: WebsiteDesign = {
  style: 'services',
  palette: 'ocean',
  typography: 'sans',
  spacing: 'airy',
  pages: ['home', 'about'].map((slug) => ({
    slug,
    title: slug,
    sections: [section, section, section],
  })),
}

test('a stored layout is mended and completed, and moves stay within a zone', () => {
  // Holds an unknown page and placement, a null, a repeated source and an unknown source.
  const layout = contentSectionLayout({
    ...design,
    contentSections: [
      { source: 'products', page: 'gone', placement: 'odd' },
      null,
      { source: 'videos', page: 'about', placement: 'hidden' },
      { source: 'products', page: 'about', placement: 'middle' },
      { source: 'unknown', page: 'home', placement: 'end' },
    ],
  })
  // The first "products" entry wins and is mended to home and end, so the later, valid one is
  // skipped. Stored sources lead, and the missing four follow in the order of `CONTENT_SOURCES`.
  expect(layout.map((entry) => Object.values(entry).join(' '))).toEqual([
    'products home end',
    'videos about hidden',
    'banners home after-hero',
    'profile about end',
    'gallery home end',
    'articles home end',
  ])
  // Products, gallery and articles share the zone home/end at 0, 4 and 5, hence 0 to 4 and 4 to 5.
  // The others are alone in their zone or hidden.
  expect(layout.map((_entry, index) => zoneNeighbour(layout, index, 1))).toEqual([
    4, -1, -1, -1, 5, -1,
  ])
  // Strict equality also rejects members left behind as undefined, so unlocking has to remove both
  // layout members.
  expect(withLayout(withLayout(design, layout))).toStrictEqual(design)
})

test('only the home page keeps its first module in place', () => {
  const canMoveDown = design.pages.map((page) =>
    [0, 1, 2].map((index) => Boolean(movedSections(page, index, 1))),
  )
  // On "home", index 0 may not move and index 1 may swap with 2. The last module has nothing below
  // it on either page.
  expect(canMoveDown).toEqual([
    [false, true, false],
    [true, true, false],
  ])
})

// Exactly 1000 ms later is still tolerated, 1001 ms is not. An unreadable date parses to NaN, and
// comparing with it is false, so nothing is stale.
test.each([
  ['2026-01-01T00:00:00.000Z', '2026-01-01T00:00:01.000Z', 0],
  ['2026-01-01T00:00:00.000Z', '2026-01-01T00:00:01.001Z', 1],
  ['unknown', '2026-01-01T00:00:01.001Z', 0],
])('a design of %s and knowledge of %s: %i stale', (updatedAt, changedAt, count) => {
  const reply = readDesignReply({ updatedAt, knowledge: [{ id: 'k', updatedAt: changedAt }] })
  expect(staleKnowledge(section, reply)).toHaveLength(count)
})

test('fitting images come first, and a candidate that left the album is offered but missing', () => {
  const reply = readDesignReply({
    knowledge: [{ id: 'k', albumCategoryIds: ['a'] }],
    albumCategories: [{ id: 'a', name: '产品' }],
    candidateImages: [{ id: 'gone', name: '旧图' }],
    images: [{ id: 'plain' }, { id: 'fitting', name: '主机', categoryId: 'a' }],
  })
  // Before sorting the order is gone, plain, fitting. Only the fitting image moves, as the sort is
  // stable.
  expect(designImageChoices(reply, section).map(({ label }) => label)).toEqual([
    '主机（★ 推荐 · 产品）',
    '旧图（生成候选）',
    '未命名图片（相册）',
  ])
  // Being offered as a candidate doesn't help: only the album's images count as present.
  expect(usesMissingImage({ ...section, imageId: 'gone' }, reply)).toBe(true)
})
