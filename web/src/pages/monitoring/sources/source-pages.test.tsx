import { expect, test } from 'vitest'
import { page } from 'vitest/browser'
import { openPage } from '../../../features/testing/open-page.tsx'
import { button, buttons, see } from '../../../features/testing/page-steps.tsx'
import { CitationsPage } from './CitationsPage.tsx'
import { CompetitorsPage } from './CompetitorsPage.tsx'

const STATS = '/monitor/citation-source-stats'

/** 25 sources. Each has 100 records of its own by one engine, and all share one by another. */
function openCitations() {
  const items = Array.from({ length: 25 }, (_, source) => ({
    id: `source-${source}`,
    title: `<i>来源 ${source}</i>`,
    url: 'javascript:alert(1)',
    records: [
      ...Array.from({ length: 100 }, (_record, index) => ({
        id: `${source}-${index}`,
        engine: 'doubao',
      })),
      { id: 'shared', engine: 'qwen' },
    ],
  }))
  const text = JSON.stringify({ groups: [{ direction: 'selection', items }] })
  return openPage(<CitationsPage />, {
    arrange: ({ faults }) => faults.add(`GET /api${STATS}`, { kind: 'garbled', text }, Infinity),
  })
}

async function deleteAllShown() {
  await button('全选当前列表').click()
  await button('批量删除').click()
  await button('确认删除').click()
}

test.each([
  ['全部引擎', [1000, 1000, 501]],
  ['豆包', [1000, 1000, 500]],
  ['通义千问', [1]],
])('with "%s", the shown records of all pages are deleted once each', async (engine, chunks) => {
  const { writesTo } = await openCitations()
  await see('<i>来源 0</i>')
  expect(page.getByRole('link').query()).toBeNull()
  await button(engine).click()
  await deleteAllShown()
  await see('已选 0 个来源')
  const writes = await writesTo(STATS)
  expect(writes.map(({ body }) => (body.sourceIds as string[]).length)).toEqual(chunks)
})

test.each(['{"ok":true,"deleted":1001}', '{"deleted":3}'])(
  'the receipt %s stops the deletion',
  async (text) => {
    const { writesTo, faults } = await openCitations()
    faults.add(`DELETE /api${STATS}`, { kind: 'garbled', text })
    await deleteAllShown()
    await see('未全部完成，部分记录可能已删除。列表刷新后请核对再试。删除回执无效，请刷新列表核对')
    expect(await writesTo(STATS)).toHaveLength(1)
  },
)

test('competitors are searched on the button, and move to the blacklist and back', async () => {
  await openPage(<CompetitorsPage />, { address: '/?question=没有的问题' })
  await see('暂无匹配的竞品')
  const search = page.getByLabelText('搜索竞品')
  await search.fill('')
  await search.fill('清泉')
  await see('澄澈')
  await button('搜索').click()
  await see('检索结果：1 条')

  await button('移入黑名单').click()
  await see('检索结果：0 条')
  await button('黑名单 2').click()
  await buttons('移出黑名单').last().click()
  await expect.element(button('黑名单 1')).toBeVisible()
  await see('检索结果：1 条')
})
