import { expect, test } from 'vitest'
import { XIAOHONGSHU } from '../../../../core/settings/platforms.ts'
import { TestPage } from '../../layout/page/testing.ts'
import { NOTE_ORIGIN } from '../../xiaohongshu-addresses.ts'
import { MANAGER } from '../creator-addresses.ts'
import managerCommand from './creator-manager.page.ts?page'
import receiptCommand from './longform-receipt.page.ts?page'
import selectPublishedTab from './select-published-tab.page.ts?page'

const noteId = 'a'.repeat(24)
const PUBLIC_PAGE = `${NOTE_ORIGIN}/explore/${noteId}`

/** No test can give its page another address, so the function is given one. */
const pageAt = (href: string, pageFunction: string, markup: string) =>
  new TestPage(`((location) => (${pageFunction}\n))({ href: '${href}' })`, markup)

const CARD = `<div class="note-card" data-impression='{"target":{"noteId":"${noteId}"}}'>
  <p class="note-card__title">标题</p></div>`
const manager = (selected: string) => `<div class="notes-container"><div class="tab-list">
  ${['全部', '已发布'].map((tab) => `<p class="tab-item${tab === selected ? ' tab-item--active' : ''}">${tab}</p>`).join('')}
  </div>${CARD}</div>`

test.each([
  [undefined, ''],
  ['login-required', '<div role="dialog"><p class="login-box">扫码登录</p></div>'],
  ['verification-required', '<div role="dialog">请拖动滑块</div>'],
  ['dialog-open', '<div class="d-modal">新功能</div>'],
  ['manager-loading', '<p class="edit-loading">加载中</p>'],
  ['tab-obscured', '<div class="veil"></div>'],
])(
  'the published tab is offered and chosen unless something is in the way: %s',
  (reason, addition) => {
    const answers = [managerCommand, selectPublishedTab].map((pageFunction) => {
      const page = pageAt(MANAGER, pageFunction, manager('全部'))
      page.add('.notes-container', addition)
      let clicks = 0
      page.find('.tab-item:last-child').addEventListener('click', () => (clicks += 1))
      return [page.run('creator-published-tab-target').reason, clicks]
    })
    expect(answers).toEqual([
      [reason, 0],
      [reason, reason ? 0 : 1],
    ])
  },
)

test.each([
  ['manager-note-matched', '', ''],
  ['note-missing', noteId, 'b'.repeat(24)],
  ['note-ambiguous', CARD, CARD + CARD],
  ['card-identity-invalid', '{"target"', `{"note_id":"${noteId}","target"`],
  ['note-restricted', '标题</p>', '标题</p><p class="note-card__tag">仅自己可见</p>'],
  ['title-mismatch', '标题', '标题 '],
])("the note's card reads as %s", (reason, old, changed) => {
  const page = pageAt(MANAGER, managerCommand, manager('已发布').replace(old, changed))
  expect(page.run('creator-manager-read', { noteId, title: '标题' })).toMatchObject({ reason })
})

const CDN = `https://sns-webpic.${XIAOHONGSHU.imageDomain}`
const PUBLIC_NOTE = `<div class="note-container" data-note-id="${noteId}">
  <div class="media-container"><div class="swiper-wrapper">
    <div class="swiper-slide swiper-slide-duplicate"><img data-src="${CDN}/cards/two"></div>
    <div class="swiper-slide"><img data-src="${CDN}/20260101120000/${'f'.repeat(32)}/cards/one!nd_dft_wgth_webp_3?a=b"></div>
    <div class="swiper-slide"><img data-src="https://${XIAOHONGSHU.imageHost}/cards/two"></div>
  </div></div>
  <div class="note-content"><h1>标题</h1><div class="desc">好水 <a>#净水器</a>，</div></div></div>`

test.each([
  ['public-note-matched', '', ''],
  ['note-id-ambiguous', '<h1>', `<link rel="canonical" href="/explore/${'b'.repeat(24)}"><h1>`],
  ['title-mismatch', '标题', '别题'],
  ['caption-mismatch', '好水', '坏水'],
  ['field-structure', '好水', '<span hidden>好水</span>'],
  ['image-count-mismatch', ' swiper-slide-duplicate', ''],
  ['image-order-unconfirmed', 'swiper-slide">', 'swiper-slide" data-swiper-slide-index="1">'],
  ['image-identity-unconfirmed', 'cards/one', 'cards%2Fone'],
  ['image-identity-unconfirmed', XIAOHONGSHU.imageHost, 'example.com'],
])('a public note reads as %s', (reason, old, changed) => {
  const page = pageAt(
    `${PUBLIC_PAGE}/?from=share`,
    receiptCommand,
    PUBLIC_NOTE.replace(old, changed),
  )
  const expected = {
    noteId,
    title: '标题',
    caption: '好水 ，',
    postedIds: ['cards/one', 'cards/two'],
  }
  const matches = reason === 'public-note-matched'
  expect(page.run('longform-public', expected)).toMatchObject({
    reason,
    matches,
    ...(matches && { url: PUBLIC_PAGE, imageCount: 2, decodedCount: 2 }),
  })
})
