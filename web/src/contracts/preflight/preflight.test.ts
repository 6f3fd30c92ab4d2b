/*
 * Tests the whole preflight parser with one consistent reply about two articles, a1 and a2. The
 * parts are built first and refer to each other by article id, title and hash. Small helpers then
 * replace a few members of one part, so that a refused reply differs from the accepted one mainly
 * in the rule it breaks. The title weights are tested on their own at the end.
 */
import { expect, test } from 'vitest'
import { emptyMaterialInfo } from '../media/material-info.ts'
import { parseMaterialPreflight } from './preflight.ts'
import { xhsTitleWeight } from './title-check.ts'

/**
 * A SHA-256 digest in hex has 64 characters. The capital letters of digest('A') serve as an
 * invalid one below.
 */
const digest = (digit: string) => digit.repeat(64)
const place = { name: '西湖', address: '杭州' }

const material = {
  articleId: 'a1',
  title: '秋天护嗓的三件事',
  contentHash: digest('1'),
  ready: false,
  issues: [{ assetId: 'i1', name: '封面', message: '缺少拍摄日期' }],
  materials: {
    version: 2,
    images: [{ assetId: 'i1', url: '/uploads/1.png', name: '封面', material: emptyMaterialInfo() }],
    capturedOn: '',
    location: place,
    publicationDate: '2026-03-01',
    publicationLocation: { source: 'article', ...place },
  },
}
/**
 * A version 1 snapshot goes without the publication members. The parser would drop them, and the
 * strict comparison with the input would then fail.
 */
const { publicationDate: _date, publicationLocation: _place, ...older } = material.materials
const second = {
  ...material,
  articleId: 'a2',
  ready: true,
  issues: [],
  materials: { ...older, version: 1 },
}

/**
 * The source members are taken from the material because the parser compares them. 20 characters
 * at 2 each weigh 40, exactly the limit.
 */
const title = {
  articleId: 'a1',
  platformKey: 'xiaohongshu',
  sourceTitle: material.title,
  sourceContentHash: material.contentHash,
  finalTitle: '字'.repeat(20),
  rule: 'xhs-final-weight40-v1',
  weight: 40,
  limit: 40,
  ready: true,
  issues: [] as string[],
}

/**
 * The target counts have to add up to taskCount, here 2 + 1 = 3, and the times must not go back.
 * The rows name a2 before a1, so they needn't follow the order of the checks.
 */
const schedule = {
  timeZone: 'Asia/Shanghai',
  review: digest('2'),
  taskCount: 3,
  skipped: 1,
  rows: [
    { articleId: 'a2', scheduledAt: '2026-03-01T02:00:00.000Z', targetCount: 2 },
    { articleId: 'a1', scheduledAt: '2026-03-01T02:00:00.000Z', targetCount: 1 },
  ],
}

/**
 * Over the limits, yet accepted, because it isn't ready and says why.
 */
const images = {
  articleId: 'a1',
  count: 30,
  bytes: 9_000_000,
  ready: false,
  issues: ['配图过多'],
  review: digest('3'),
}
/**
 * To be ready under text-only it needs 0 bytes, while a count of 3 is allowed.
 */
const textOnly = { ...images, articleId: 'a2', count: 3, bytes: 0, ready: true, issues: [] }
const imageCheck = { version: 1, policy: 'text-only', checks: [images, textOnly] }

const reply = {
  checks: [material, second],
  fingerprint: digest('4'),
  titleChecks: [title],
  publicationReview: digest('5'),
  schedule,
  imageCheck,
  qualificationWarnings: [],
}

test('a preflight comes through whole', () => {
  expect(parseMaterialPreflight(reply)).toStrictEqual(reply)
})

// Strict equality tells a missing member from an undefined one, so this also holds the parser to
// leaving out schedule and imageCheck.
test('one without titles, schedule and images has nothing to confirm but its materials', () => {
  const { schedule: _schedule, imageCheck: _images, ...short } = reply
  const plain = { ...short, titleChecks: [], publicationReview: '' }
  expect(parseMaterialPreflight(plain)).toStrictEqual(plain)
})

const withMaterial = (change: object) => ({
  ...reply,
  checks: [{ ...material, ...change }, second],
})
const withSnapshot = (change: object) =>
  withMaterial({ materials: { ...material.materials, ...change } })
const withTitle = (change: object) => ({ ...reply, titleChecks: [{ ...title, ...change }] })
const withSchedule = (change: object) => ({ ...reply, schedule: { ...schedule, ...change } })
const withImages = (change: object) => ({
  ...reply,
  imageCheck: { ...imageCheck, checks: [images, { ...textOnly, ...change }] },
})

// A case has to get past the checks that come before the one it aims at. So the title with a
// trailing space gets its true weight, 2 + 2 + 1 = 5, to reach the trimming rule, and the schedule
// for a3 has taskCount 2 to match its single row. The zero width space survives trim and is
// refused for not being visible.
test.each([
  ['当前服务尚不支持明确平台标题，请升级服务后重新检查', { checks: [] }],
  ['素材信息格式无效', { ...reply, checks: [null] }],
  ['发布预检文本无效', withMaterial({ title: '标题\n' })],
  ['发布预检文章标识无效', withMaterial({ articleId: '' })],
  ['发布预检摘要无效', withMaterial({ contentHash: digest('A') })],
  ['发布预检列表无效', withMaterial({ issues: null })],
  ['发布预检结果不一致', withMaterial({ ready: true })],
  ['发布预检日期无效', withSnapshot({ capturedOn: '2026-02-30' })],
  ['发布素材快照版本无效', withSnapshot({ version: 3 })],
  ['文章发布地点来源无效', withSnapshot({ publicationLocation: { source: 'user', ...place } })],
  ['素材预检文章重复', { ...reply, checks: [material, material] }],
  ['最终标题预检规则或计数无效', withTitle({ weight: 39, ready: false, issues: ['过长'] })],
  ['最终标题预检规则或计数无效', withTitle({ limit: 41 })],
  ['最终标题预检内容无效', withTitle({ finalTitle: '标题 ', weight: 5 })],
  ['最终标题预检内容无效', withTitle({ finalTitle: '字'.repeat(21), weight: 42 })],
  ['最终标题预检内容无效', withTitle({ finalTitle: '\u200b', weight: 2 })],
  ['标题预检文章重复', { ...reply, titleChecks: [title, title] }],
  ['标题与素材预检来源不一致', withTitle({ sourceTitle: '另一篇' })],
  ['标题与素材预检来源不一致', withTitle({ articleId: 'a3' })],
  ['无标题预检时不能携带标题确认摘要', { ...reply, titleChecks: [] }],
  ['分批排期预览无效', withSchedule({ taskCount: 100 })],
  ['分批排期预览条目无效', withSchedule({ rows: [{ ...schedule.rows[0], targetCount: 0 }] })],
  ['分批排期预览数量或顺序不一致', withSchedule({ taskCount: 4 })],
  [
    '分批排期预览数量或顺序不一致',
    withSchedule({
      rows: [schedule.rows[0], { ...schedule.rows[1], scheduledAt: '2026-02-28T02:00:00.000Z' }],
    }),
  ],
  [
    '排期与素材预检文章不一致',
    withSchedule({ taskCount: 2, rows: [{ ...schedule.rows[0], articleId: 'a3' }] }),
  ],
  ['发布配图检查协议无效', { ...reply, imageCheck: { ...imageCheck, policy: 'all' } }],
  ['发布配图计数无效', withImages({ count: -1 })],
  ['发布配图检查结果不一致', withImages({ bytes: 1 })],
  ['配图检查文章范围不一致', withImages({ articleId: 'a3' })],
  ['配图检查文章范围不一致', { ...reply, imageCheck: { ...imageCheck, checks: [textOnly] } }],
  ['发布预检摘要无效', { ...reply, publicationReview: '' }],
])('%s', (message, value) => {
  expect(() => parseMaterialPreflight(value)).toThrow(message)
})

// The emoji is one character to the reader but two UTF-16 units, which tells counting by units
// from counting by characters.
test.each([
  ['字'.repeat(20), 40],
  ['plain ascii', 11],
  ['^', 2],
  ['🍂', 4],
])('the title "%s" weighs %i', (text, weight) => {
  expect(xhsTitleWeight(text)).toBe(weight)
})
