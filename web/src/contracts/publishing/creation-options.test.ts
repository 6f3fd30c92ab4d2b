import { expect, test } from 'vitest'
import {
  checkBatchCadence,
  checkCtripPublications,
  checkDouyinMusic,
  checkSohuDeclarations,
} from './creation-options.ts'

test.each([
  [{ mode: 'none' }, { mode: 'none' }],
  [{ mode: 'recommended', keyword: '' }, { mode: 'recommended' }],
  [
    { mode: 'search', keyword: ` ${'乐'.repeat(40)} ` },
    { mode: 'search', keyword: '乐'.repeat(40) },
  ],
])('music %o', (choice, music) => {
  expect(checkDouyinMusic(choice)).toStrictEqual(music)
})

test.each([
  ['抖音配乐配置无效', null],
  ['抖音配乐模式无效', { mode: 'loud' }],
  ['抖音配乐配置包含多余字段', { mode: 'none', keyword: '轻快' }],
  ['请输入要搜索的抖音配乐关键词', { mode: 'search' }],
  ['抖音配乐关键词包含无效字符', { mode: 'search', keyword: '轻\n快' }],
  ['抖音配乐关键词包含无效字符', { mode: 'search', keyword: '\ud83c' }],
  ['抖音配乐关键词长度须为 1～40 个字符', { mode: 'search', keyword: '\u200b\u200d' }],
  ['抖音配乐关键词长度须为 1～40 个字符', { mode: 'search', keyword: '乐'.repeat(41) }],
])('%s', (message, choice) => {
  expect(() => checkDouyinMusic(choice)).toThrow(message)
})

const ARTICLES = ['a1', 'a2']

test('each selected article can declare how it came about, once', () => {
  const declarations = [
    { articleId: 'a2', declaration: 'ai' },
    { articleId: 'a1', declaration: 'none' },
  ]
  expect(checkSohuDeclarations(declarations, ARTICLES)).toStrictEqual(declarations)
})

test.each([
  ['nothing', []],
  ['an article outside the selection', [{ articleId: 'a3', declaration: 'ai' }]],
  ['an unknown declaration', [{ articleId: 'a1', declaration: 'true' }]],
  ['a third member', [{ articleId: 'a1', declaration: 'ai', note: '' }]],
  [
    'an article twice',
    [
      { articleId: 'a1', declaration: 'ai' },
      { articleId: 'a1', declaration: 'none' },
    ],
  ],
])('%s is no list of declarations', (_what, list) => {
  expect(() => checkSohuDeclarations(list, ARTICLES)).toThrow('搜狐创作声明无效')
})

test('an article for Ctrip keeps only the facts that were given', () => {
  const location = { name: ' 西湖 ', address: '杭州市西湖区' }
  expect(
    checkCtripPublications(
      [{ articleId: 'a1', capturedOn: '', location }, { articleId: 'a2' }],
      ARTICLES,
    ),
  ).toStrictEqual([
    { articleId: 'a1', capturedOn: '', location: { ...location, name: '西湖' } },
    { articleId: 'a2' },
  ])
})

test.each([
  ['携程文章发布配置无效', []],
  ['素材信息格式无效', ['a1']],
  ['携程文章配置不属于本次选择或重复', [{ articleId: 'a3' }]],
  ['携程文章配置不属于本次选择或重复', [{ articleId: 'a1' }, { articleId: 'a1' }]],
  ['文章拍摄日期格式无效', [{ articleId: 'a1', capturedOn: '2026-02-28T00' }]],
  ['请填写有效的文章拍摄日期', [{ articleId: 'a1', capturedOn: '2026-02-30' }]],
  ['文章地点字段无效', [{ articleId: 'a1', location: { name: '西湖', city: '杭州' } }]],
  ['请同时填写文章地点名称和地址', [{ articleId: 'a1', location: { name: '西湖', address: '' } }]],
])('%s', (message, list) => {
  expect(() => checkCtripPublications(list, ARTICLES)).toThrow(message)
})

test('batches come every 1 to 90 days with 1 to 50 articles each', () => {
  const cadence = { everyDays: 90, articlesPerRound: 50 }
  expect(checkBatchCadence(cadence)).toStrictEqual(cadence)
  for (const wrong of [
    { everyDays: 0 },
    { everyDays: 1.5 },
    { articlesPerRound: 51 },
    { time: '' },
  ]) {
    expect(() => checkBatchCadence({ ...cadence, ...wrong })).toThrow(
      '分批排期须每隔1～90天、每批1～50篇',
    )
  }
})
