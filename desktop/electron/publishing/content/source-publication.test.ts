import { expect, test } from 'vitest'
import { sha256 } from '../../core/digest.ts'
import { readSourcePublication } from './source-publication.ts'

const digest = (...texts: string[]) => sha256(JSON.stringify(texts))

function article(title = '短标题', change: object = {}) {
  const [platformKey, titlePolicy, content] = ['xiaohongshu', 'xhs-final-weight40-v1', '正文']
  const contentHash = digest(title, content)
  const sourceContentHash = digest('原来的标题', content)
  const publicationHash = digest(
    'vyr-source-publication/v1',
    platformKey,
    titlePolicy,
    sourceContentHash,
    contentHash,
  )
  const sourcePublication = {
    version: 1,
    platformKey,
    titlePolicy,
    sourceTitle: '原来的标题',
    sourceContentHash,
    publicationHash,
    ...change,
  }
  return { title, content, contentHash, sourcePublication }
}

test('a title of full weight is read with its source, and an article without one gives nothing', () => {
  const given = article(`${'长'.repeat(18)}😀`)
  expect(readSourcePublication(given)).toEqual({ sourcePublication: given.sourcePublication })
  expect(readSourcePublication({ title: '标题', content: '' })).toEqual({})
})

test.each([
  ['another platform', article(), 'zhihu'],
  ['another source title', article('短标题', { sourceTitle: '别的' })],
  ['a further member', article('短标题', { note: '' })],
  ['a changed title', { ...article(), title: '别的' }],
  ['too heavy a title', article(`${'长'.repeat(19)}a^`)],
  ['half an emoji', article('长\uD83D')],
  ['a line break', article('长\n短')],
])('%s is refused', (_what, given, platformKey = 'xiaohongshu') => {
  expect(() => readSourcePublication(given, platformKey)).toThrow('来源快照无效')
})
