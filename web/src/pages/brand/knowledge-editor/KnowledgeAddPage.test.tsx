import { expect, test, vi } from 'vitest'
import { page } from 'vitest/browser'
import { CREDIT_COSTS } from '../../../../../service/families/funds/credit-costs.ts'
import { DEMO_IDS } from '../../../../../service/seed/accounts.ts'
import { see } from '../../../features/testing/page-steps.tsx'
import { button, open, signedIn } from '../testing.tsx'
import { KnowledgeAddPage } from './KnowledgeAddPage.tsx'

const SAVE = 'POST /api/settings/knowledge'

test('a save is paid once through a lost reply, a reload, a 429 and a new price', async () => {
  const service = await signedIn()
  const count = service.store.knowledge.size
  service.faults.add(SAVE, { kind: 'reply-lost' })
  await open(<KnowledgeAddPage />)
  await page.getByLabelText('知识标题').fill(' 滤芯寿命 ')
  await button('保存（2算力）').click()
  await see('保存结果暂未确认')
  await expect.element(page.getByLabelText('知识标题')).toBeDisabled()
  // Leaving the editor doesn't give the save up.
  await button('返回知识库').click()

  const text = JSON.stringify({ knowledge: 9 })
  service.faults.add('GET /api/credits/costs', { kind: 'garbled', text }, Infinity)
  service.faults.add(SAVE, { kind: 'refused', status: 429, error: '请求过多' })
  await open(<KnowledgeAddPage />)
  await button('继续保存').click()
  await see('请求过多')
  await button('继续保存').click()
  await see('elsewhere')

  const [first, ...resent] = await service.textsTo('/knowledge')
  expect(resent).toEqual([first, first])
  expect([service.store.knowledge.size - count, service.creditsSpent()]).toEqual([1, 2])
  await open(<KnowledgeAddPage />)
  await expect.element(page.getByLabelText('知识标题')).toHaveValue('')
})

test('an edit of an item that changed meanwhile waits until the user has seen the new one', async () => {
  const service = await signedIn()
  const [item] = service.store.knowledge.values()
  await open(<KnowledgeAddPage />, `/page?edit=${item?.id}`)
  await page.getByLabelText('详细内容').fill('我的版本')
  Object.assign(item!, { content: '别人的版本', updatedAt: '2020-01-01T00:00:00.000Z' })
  await button('保存（').click()
  await see('该知识已在别处更新')
  await expect.element(button('保存（')).toBeDisabled()

  await button('查看服务器最新版本').click()
  await see('别人的版本')
  await button('已核对').click()
  await button('保存（').click()
  await see('elsewhere')
  expect(item?.content).toBe('我的版本')
})

test('a refused document leaves the form as it was, and adding to an item is free', async () => {
  const service = await signedIn()
  const [item] = service.store.knowledge.values()
  await open(<KnowledgeAddPage />)
  await page.getByLabelText('补充已有知识库').click()
  await page.getByLabelText('选择已有知识').selectOptions(item!.title)
  await page.getByLabelText('补充内容').fill('新增一段')
  await button('从文档导入').click()
  await page.elementLocator(document.querySelector('[type=file]')!).upload(new File(['x'], 'a.exe'))
  await see('仅支持 .docx')
  await button('手动输入').click()
  await button('补充知识').click()
  await see('elsewhere')
  expect(item?.content).toMatch(/.\n新增一段$/u)
  expect(service.creditsSpent()).toBe(0)
})

test('the second click of a double click does not pay a price that has just changed', async () => {
  const service = await signedIn()
  await open(<KnowledgeAddPage />)
  await page.getByLabelText('知识标题').fill('滤芯寿命')
  await expect.element(button('保存（2算力）')).toBeEnabled()
  service.store.creditCosts.set(DEMO_IDS.agent, { ...CREDIT_COSTS, knowledge: 9 })
  await button('保存（2算力）').click()
  await expect.element(button('保存（9算力）')).toBeEnabled()
  button('保存（9算力）')
    .element()
    .dispatchEvent(new MouseEvent('click', { bubbles: true, detail: 2 }))
  // A save would have locked the form, and then left it.
  await page.getByLabelText('知识标题').fill('再想想')
  expect(await service.textsTo('/knowledge')).toHaveLength(1)
  expect(service.creditsSpent()).toBe(0)
})

test('an unsettled addition to an item that was deleted since can be settled', async () => {
  const service = await signedIn()
  const [item] = service.store.knowledge.values()
  service.faults.add('PUT /api/settings/knowledge/:id', { kind: 'request-lost' })
  await open(<KnowledgeAddPage />)
  await page.getByLabelText('补充已有知识库').click()
  await page.getByLabelText('选择已有知识').selectOptions(item!.title)
  await page.getByLabelText('补充内容').fill('新增一段')
  await button('补充知识').click()
  await see('保存结果暂未确认')

  service.store.knowledge.delete(item!.id)
  await open(<KnowledgeAddPage />)
  await button('继续保存').click()
  await expect.element(button('补充知识')).toBeDisabled()
  await expect.element(page.getByLabelText('补充内容')).toBeEnabled()
  await expect.element(page.getByLabelText('补充内容')).toHaveValue('新增一段')
})

test('a browser that stores nothing is warned of, and the save is still sent', async () => {
  const service = await signedIn()
  await open(<KnowledgeAddPage />)
  vi.spyOn(Storage.prototype, 'setItem').mockImplementation(() => {
    throw new DOMException('Full', 'QuotaExceededError')
  })
  await page.getByLabelText('知识标题').fill('滤芯寿命')
  await see('当前浏览器无法保留完整草稿')
  await button('保存（').click()
  await see('elsewhere')
  expect(service.creditsSpent()).toBe(2)
})
