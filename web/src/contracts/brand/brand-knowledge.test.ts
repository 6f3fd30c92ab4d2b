/*
 * Checks that a saved profile turns into a first knowledge item with its texts trimmed and its
 * empty fields left out, that unusable profiles are refused, and that merging albums reports
 * problems without dropping a choice.
 */
import { expect, test } from 'vitest'
import { knowledgeFromBrandProfile, mergeKnowledgeAlbumCategories } from './brand-knowledge.ts'

const PROFILE = {
  id: 'p1',
  userId: 'u1',
  brandName: '',
  companyName: ' 示例科技 ',
  industry: '净水',
  description: '',
}
/**
 * 16:05 UTC is 00:05 of the next day in Beijing, so the expected source proves that the date moves
 * along with the hour.
 */
const READ_AT = '2026-03-01T16:05:00Z'

test('a profile becomes knowledge, dated in Beijing', () => {
  expect(knowledgeFromBrandProfile(PROFILE, 'u1', READ_AT)).toEqual({
    title: '示例科技',
    category: 'company',
    content: '公司名称：示例科技\n所属行业：净水',
    source: '品牌配置快照 · 2026/3/2 00:05:00（北京时间）',
  })
})

test.each([
  [{ userId: 'u2' }, '不属于当前账号'],
  [{ id: ' ' }, '尚未保存'],
  [{ description: '两\n行' }, '格式无效'],
  [{ companyName: ' ', industry: '' }, '尚未填写'],
])('a profile with %o is refused', (change, message) => {
  expect(() => knowledgeFromBrandProfile({ ...PROFILE, ...change }, 'u1', READ_AT)).toThrow(message)
})

test('albums of chosen knowledge are added after the selection, which is never cut', () => {
  // Twenty albums already fill the limit. The one addition makes 21, which must be kept and only
  // flagged.
  const selected = Array.from({ length: 20 }, (_, index) => `a${index}`)
  const knowledge = [{ id: 'k1', albumCategoryIds: ['a0', 'new', 'gone'] }]
  expect(
    mergeKnowledgeAlbumCategories(['k1', 'k2'], knowledge, [{ id: 'a0' }, { id: 'new' }], selected),
  ).toEqual({
    additions: ['new'],
    next: [...selected, 'new'],
    unknown: ['gone'],
    missingKnowledge: true,
    exceedsLimit: true,
  })
})
