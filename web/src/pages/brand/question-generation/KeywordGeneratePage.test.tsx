import { expect, test } from 'vitest'
import { page } from 'vitest/browser'
import { see } from '../../../features/testing/page-steps.tsx'
import { button, open, signedIn } from '../testing.tsx'
import { KeywordGeneratePage } from './KeywordGeneratePage.tsx'

const GENERATE = 'POST /api/generation/keywords/generate'
const openPage = () => open(<KeywordGeneratePage />, '/filter/generate', '/:id/generate')

async function generate() {
  await openPage()
  await page.getByText('选购类').click()
  await button('开始生成').click()
}

test('questions whose reply was lost come back after a reload, and are paid once', async () => {
  const service = await signedIn()
  service.faults.add(GENERATE, { kind: 'reply-lost' })
  await generate()
  await see('生成结果暂时无法获取')
  await expect.element(page.getByRole('radio').last()).toBeDisabled()

  await openPage()
  await see('已恢复上次生成结果，没有重复收费。')
  await page.getByText('净水器滤芯怎么选？').click()
  await button('保存选中提问词').click()
  await see('elsewhere')
  const saved = [...service.store.questions.values()].filter((one) => one.keywordId === 'filter')
  expect(saved).toHaveLength(3)
  expect(service.creditsSpent()).toBe(5)
  expect(Object.keys(sessionStorage).filter((key) => key.includes('generation'))).toEqual([])
})

test('a request that never arrived is sent only on a click, unchanged, also after a 429', async () => {
  const service = await signedIn()
  service.faults.add(GENERATE, { kind: 'refused', status: 429, error: '请求过多' })
  await generate()
  await see('请求过多')
  await openPage()
  await see('上次请求尚未提交')
  expect(await service.textsTo('/generate')).toHaveLength(1)

  await button('恢复生成结果').click()
  await see('选择要保存的提问词')
  const [first, second] = await service.textsTo('/generate')
  expect(second).toEqual(first)
  expect(second?.body).toContain('"expectedCost":5')
})

test('a changed price ends the attempt, and the next one is new', async () => {
  const service = await signedIn()
  const code = 'KEYWORD_PRICE_CHANGED'
  service.faults.add(GENERATE, { kind: 'refused', status: 409, error: '单价已变', code })
  await generate()
  await see('单价已变')
  await button('开始生成').click()
  await see('选择要保存的提问词')
  const [first, second] = await service.textsTo('/generate')
  expect(second?.key).not.toBe(first?.key)
})
