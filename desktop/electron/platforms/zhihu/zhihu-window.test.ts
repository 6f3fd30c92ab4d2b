import { expect, test } from 'vitest'
import { readRetainedPublic } from './zhihu-window.ts'

test.each([
  ['https://zhuanlan.zhihu.com/p/12', true],
  ['https://zhuanlan.zhihu.com/p/12/', true],
  ['https://zhuanlan.zhihu.com/p/1', false],
  ['https://zhuanlan.zhihu.com/p/12/edit', false],
  [undefined, false],
])("a person's publication of draft 12 is read at %s: %s", async (address, isRead) => {
  const window = { retainedUrl: () => address, readRetainedPage: async () => ({ matches: true }) }
  const answer = await readRetainedPublic(window, { draftId: '12' })
  expect(answer).toEqual(isRead ? { matches: true } : undefined)
})
