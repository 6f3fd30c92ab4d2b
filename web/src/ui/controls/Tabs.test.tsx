import '../../styles/index.css'
import { expect, test } from 'vitest'
import { render } from 'vitest-browser-react'
import { page } from 'vitest/browser'
import { Tab, Tabs } from './Tabs.tsx'

test('tabs stay where they are as their counts come', async () => {
  const tabs = (count: number | null) => (
    <Tabs label="发布记录">
      <Tab selected count={count}>
        待发布
      </Tab>
      <Tab selected={false} count={count}>
        已发布
      </Tab>
    </Tabs>
  )
  const placeOfSecond = async () => {
    await document.fonts.ready
    return page.getByText('已发布').element().getBoundingClientRect().x
  }
  const { rerender } = await render(tabs(null))
  await expect.element(page.getByRole('tab', { name: '待发布', exact: true })).toBeVisible()
  const before = await placeOfSecond()
  await rerender(tabs(5))
  expect(await placeOfSecond()).toBeCloseTo(before, 0)
})
