import { expect, test } from 'vitest'
import { buildGenerationRequest } from './generation-request.ts'

const basics = { articleCount: 2, planName: '三月', platformStyle: '' }

const command = { ...basics, mode: 'command', templateIds: ['t1'], targetEngine: 'deepseek' }

const quick = {
  ...basics,
  mode: 'quick',
  keywordId: 'w1',
  keyword: '护嗓糖',
  brandName: '清音',
  questionId: '',
  question: '',
  questionIndex: 0,
  albumCategoryId: '',
  promptText: '语气平实\n不夸大',
}

const biomimic = {
  ...basics,
  mode: 'biomimic',
  sourceUrl: 'https://a.example/1',
  sourceContent: '字'.repeat(80),
  brandName: '清音',
  brandKnowledgeId: 'k1',
  brandPosition: 1,
  albumCategoryIds: ['c1'],
}

test.each([command, quick, biomimic])('a $mode request comes through whole', (request) => {
  expect(buildGenerationRequest({ ...request, expectedUnitCost: 10 })).toStrictEqual(request)
})

test('a given mode comes before the one of the form', () => {
  expect(buildGenerationRequest({ ...quick, templateIds: ['t1'] }, 'command')).toMatchObject({
    mode: 'command',
    templateIds: ['t1'],
  })
})

test.each([
  ['生成篇数须为 1～20 的整数', { ...command, articleCount: 21 }],
  ['任务名称须为 1～200 个字符', { ...command, planName: '' }],
  ['生文类型无效', { ...command, mode: 'poem' }],
  ['请至少选择一个生文指令', { ...command, templateIds: [] }],
  ['请选择或输入关键词', { ...quick, keywordId: '', keyword: ' ', questionIndex: undefined }],
  ['提问词序号无效', { ...quick, keywordId: '' }],
  ['提问词序号无效', { ...quick, questionIndex: -1 }],
  ['文章链接格式无效', { ...biomimic, sourceUrl: 'a.example' }],
  ['文章链接须为不含密码的 HTTP(S) 地址', { ...biomimic, sourceUrl: 'ftp://a.example/1' }],
  ['文章链接须为不含密码的 HTTP(S) 地址', { ...biomimic, sourceUrl: 'https://u@a.example/' }],
  ['参考正文须为 80～100000 个字符', { ...biomimic, sourceContent: ` ${'字'.repeat(79)} ` }],
  ['品牌排序须为 1～10', { ...biomimic, brandPosition: 11 }],
  ['带入品牌时必须同时填写品牌名称并选择知识库', { ...biomimic, brandKnowledgeId: '' }],
  ['请先选择用于品牌介绍的知识库', { ...biomimic, brandName: '', brandKnowledgeId: '' }],
])('%s', (message, values) => {
  expect(() => buildGenerationRequest(values)).toThrow(message)
})
