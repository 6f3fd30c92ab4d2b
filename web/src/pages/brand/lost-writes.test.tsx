import { expect } from 'vitest'
import { playLostWrites } from '../../features/testing/lost-answers.tsx'
import { acknowledge, button, rowOf } from '../../features/testing/page-steps.tsx'
import { KeywordsPage } from './keywords/KeywordsPage.tsx'

const unusedKeyword = {
  id: 'unused',
  ownerId: 'user',
  keyword: '多余的词',
  status: 'active',
  createdAt: new Date(0).toISOString(),
  contentCount: 0,
} as const

const unusedRow = rowOf('多余的词')
const removal = unusedRow.getByRole('button', { name: /删除/u })
const removeKeyword = async () => {
  await removal.click()
  await button('确认删除').click()
}

playLostWrites({
  'deleting a keyword': {
    write: 'DELETE /api/brand-keywords/:id',
    as: 'user',
    page: () => <KeywordsPage />,
    given: ({ store }) =>
      store.keywords.set('unused', {
        ...unusedKeyword,
        ownerId: [...store.keywords.values()][0]!.ownerId,
      }),
    act: removeKeyword,
    async next() {
      await acknowledge('可能已经生效')
      // Once the list has been read again, the row is gone, or there to be deleted.
      const isLocked = () => removal.query()?.matches(':disabled') ?? false
      await expect.poll(isLocked).toBe(false)
      if (unusedRow.query()) await removeKeyword()
    },
    stored: ({ store }) => store.keywords.has('unused'),
    becomes: false,
  },
})
