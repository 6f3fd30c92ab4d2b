import { expect, test, vi } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { CREDIT_COSTS } from '../../../../../service/families/funds/credit-costs.ts'
import { DEMO_IDS } from '../../../../../service/seed/accounts.ts'
import type { Store } from '../../../../../service/store.ts'
import { button, field, see } from '../../../features/testing/page-steps.tsx'
import { brandSignedIn, open } from '../testing.tsx'

const TAB = '/website?tab=tasks'
const CREATE = 'POST /api/website/tasks'
const DAY_MS = 24 * 60 * 60 * 1000

function setPrice(store: Store, generation: number) {
  for (const owner of [DEMO_IDS.agent, DEMO_IDS.partner]) {
    store.creditCosts.set(owner, { ...CREDIT_COSTS, generation })
  }
}

async function fillNewTask() {
  const service = await brandSignedIn()
  service.store.articleTasks.clear()
  await open(TAB)
  await button('创建第一个任务').click()
  await expect.element(field('任务名称')).toHaveFocus()
  await userEvent.keyboard('每日资讯')
  await button('关键词').click()
  await page.getByLabelText('搜索关键词').fill(' 软水机 ')
  await userEvent.keyboard('{Enter}')
  return service
}

test('a lost reply leads to one task at the price first seen, whose articles go live', async () => {
  const service = await fillNewTask()
  const { store, faults } = service
  faults.add(CREATE, { kind: 'refused', status: 429, error: '请求过于频繁' })
  faults.add(CREATE, { kind: 'reply-lost' })
  await button('保存任务').click()
  await see('操作结果尚未确认，请重试原请求')

  setPrice(store, 7)
  await open(TAB)
  await see('原请求确认单价 10 算力/篇')
  await expect.element(field('任务名称')).toHaveValue('每日资讯')
  await expect.element(button('取消')).toBeDisabled()
  await button('重试原请求').click()
  await see('请求过于频繁')
  await button('重试原请求').click()
  await see('任务已保存')
  const [first, ...others] = await service.writesTo('/tasks')
  expect(first?.body.expectedUnitCost).toBe(10)
  expect(others).toEqual([first, first])
  expect(store.articleTasks.size).toBe(1)

  const charges = store.ledger.length
  service.pass(DAY_MS)
  await open(TAB)
  await see('上次扣除 7 算力')
  expect(store.ledger.slice(charges).map(({ cents }) => cents)).toEqual([-700])
  const article = [...store.articles.values()].at(-1)
  expect(await service.visit(`/articles/${article?.id}`)).toContain('软水机怎么选（第 1 期）')
})

test('a write whose answer comes after its tab was left is done', async () => {
  const { store, faults } = await fillNewTask()
  let answer = () => {}
  faults.add(CREATE, { kind: 'held', until: new Promise<void>((resolve) => (answer = resolve)) })
  await button('保存任务').click()
  await expect.poll(() => store.articleTasks.size).toBe(1)
  await open('/website')
  expect(sessionStorage).toHaveLength(1)
  answer()
  await expect.poll(() => sessionStorage).toHaveLength(0)
})

test('a task shows the question that it was saved with, whatever stands in its place by now', async () => {
  const { store } = await brandSignedIn()
  const task = [...store.articleTasks.values()].find(({ name }) => name === '每日行业资讯')!
  Object.assign(task.customConfig, { questionText: '滤芯要换吗？', questionIndex: 0 })
  await open(TAB)
  await button('编辑 每日行业资讯').click()
  await expect.element(button('提问词')).toHaveTextContent('滤芯要换吗？')
})

test('a risen price is refused, shown, and only then sent; a later rise pauses the task', async () => {
  const service = await fillNewTask()
  setPrice(service.store, 12)
  await button('保存任务').click()
  await see('当前单价 12 算力/篇')
  expect(service.store.articleTasks.size).toBe(0)
  await button('保存任务').click()
  await see('任务已保存')
  const saves = await service.writesTo('/tasks')
  expect(saves.map(({ body }) => body.expectedUnitCost)).toEqual([10, 12])

  const charges = service.store.ledger.length
  setPrice(service.store, 15)
  service.pass(DAY_MS)
  await open(TAB)
  await button('启用 每日资讯').click()
  await see('当前 15 算力/篇')
  await expect.element(button('新建任务')).toBeDisabled()
  setPrice(service.store, 20)
  await button('确认价格并启用').click()
  await see('当前单价已变为 20')
  await button('启用 每日资讯').click()
  await button('确认价格并启用').click()
  await button('停用 每日资讯').click()
  await expect.element(button('启用 每日资讯')).toBeEnabled()
  const toggles = await service.writesTo('/enabled')
  expect(toggles.map(({ body }) => body.expectedUnitCost)).toEqual([15, 20, undefined])
  expect(service.store.ledger).toHaveLength(charges)
})

test('a write that the browser cannot keep is not sent', async () => {
  const service = await fillNewTask()
  vi.spyOn(Storage.prototype, 'setItem').mockImplementation(() => {
    throw new DOMException('full', 'QuotaExceededError')
  })
  await button('保存任务').click()
  await see('请求未发送')
  expect(await service.writesTo('/tasks')).toEqual([])
})

test('an unconfirmed deletion locks the tab until it is sent again', async () => {
  const service = await brandSignedIn()
  service.faults.add('DELETE /api/website/tasks/:id', { kind: 'reply-lost' })
  await open(TAB)
  await button('删除 每日行业资讯').click()
  await button('确认删除').click()
  await see('操作结果尚未确认，请重试原请求')
  await open(TAB)
  await expect.element(button('编辑 安装案例周报')).toBeDisabled()
  await button('重试原请求').click()
  await see('任务已删除')
  await expect.element(button('编辑 安装案例周报')).toBeEnabled()
  await expect.element(button('编辑 滤芯保养小知识')).toBeDisabled()
})

test('a deletion that a run has overtaken is asked about again once the task has been read', async () => {
  const service = await brandSignedIn()
  const { store, faults } = service
  const task = [...store.articleTasks.values()].find(({ name }) => name === '每日行业资讯')!
  await open(TAB)
  await button('删除 每日行业资讯').click()
  task.version += 1
  let answer = () => {}
  const until = new Promise<void>((resolve) => (answer = resolve))
  faults.add('GET /api/website/tasks', { kind: 'held', until })
  await button('确认删除').click()
  await see('请刷新后重试')
  await expect.element(button('确认删除')).not.toBeInTheDocument()
  answer()
  await button('确认删除').click()
  await see('任务已删除')
})

test('a run while the dialog is open stands in the way of nothing, an edit elsewhere is shown', async () => {
  const { store } = await brandSignedIn()
  const task = [...store.articleTasks.values()].find(({ name }) => name === '每日行业资讯')!
  await open(TAB)
  await button('编辑 每日行业资讯').click()
  await field('任务名称').fill('改过的名称')
  Object.assign(task, { version: task.version + 1, totalSuccessCount: 99 })
  await button('保存任务').click()
  await see('请刷新后重试')
  await button('保存任务').click()
  await see('任务已保存')
  expect(task.name).toBe('改过的名称')

  await button('编辑 改过的名称').click()
  await field('任务名称').fill('又改的名称')
  Object.assign(task, { version: task.version + 1, runTime: '22:00' })
  await button('保存任务').click()
  await see('您的修改尚未保存')
  await button('查看最新内容').click()
  await expect.element(page.getByLabelText('执行时间')).toHaveValue('22:00')
  await button('返回我的修改').click()
  await button('保留我的修改').click()
  Object.assign(task, { version: task.version + 1, totalSuccessCount: 100 })
  await button('保存任务').click()
  await see('请刷新后重试')
  await button('保存任务').click()
  await see('任务已保存')
  expect(task).toMatchObject({ name: '又改的名称', runTime: '09:00' })
})
