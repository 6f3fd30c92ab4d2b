import { expect, test } from 'vitest'
import { page } from 'vitest/browser'
import { see } from '../../../features/testing/page-steps.tsx'
import { button, open, signedIn } from '../testing.tsx'
import { AffixPage } from './AffixPage.tsx'

test('a word is deleted only once that is confirmed', async () => {
  const service = await signedIn()
  const count = service.store.affixes.size
  await open(<AffixPage kind="suffix" />)
  await button('删除后缀词').first().click()
  await button('取消').click()
  await button('删除后缀词').last().click()
  await button('确认删除').click()
  await see('已删除后缀词')
  expect(service.store.affixes.size).toBe(count - 1)
})

test('a refused word is not sent, and stays as it was typed', async () => {
  const service = await signedIn()
  await open(<AffixPage kind="suffix" />)
  await page.getByLabelText('添加后缀词').fill('价格\t表')
  await button('添加入库').click()
  await see('每个词须为 1～100 字单行文本，不含逗号')
  await expect.element(page.getByLabelText('添加后缀词')).toHaveValue('价格\t表')
  expect(await service.textsTo('/suffixes')).toEqual([])
})
