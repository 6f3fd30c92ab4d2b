import { expect, onTestFinished, test, vi } from 'vitest'
import { cdp, page, userEvent } from 'vitest/browser'
import { publishWebsite } from '../../../../../service/families/website/website-publishing.ts'
import { readProductRecord } from '../../../contracts/website/products.ts'
import { acknowledge, button, field, see } from '../../../features/testing/page-steps.tsx'
import { brandSignedIn, open } from '../testing.tsx'
import { staleKnowledgeTitles } from './product-rules.ts'

const TAB = '/website?tab=categories'
const products = () => page.getByRole('listitem').filter({ has: field('产品名称') })

test.each([
  ['changed within a second of the build is in the page', '00:00:01.000', true, []],
  ['changed later makes the product stale', '00:00:01.001', true, ['参数']],
  ['never makes an unbuilt product stale', '09:00:00.000', false, []],
])('knowledge %s', (_behaviour, time, generated, titles) => {
  const updatedAt = '2026-01-01T00:00:00Z'
  const product = readProductRecord({ generated, updatedAt, knowledgeIds: ['gone', 'k'] })
  const knowledge = [{ id: 'k', title: '参数', updatedAt: `2026-01-01T${time}Z` }]
  expect(staleKnowledgeTitles(product, knowledge)).toEqual(titles)
})

test('a new product is built for free and reaches the public site, its markup as text', async () => {
  const service = await brandSignedIn()
  const { store, website } = service
  const charges = store.ledger.length
  store.knowledge.get('knowledge-3')!.content = '次日上门<script>alert(1)</script>'
  await open(TAB)
  await field('输入产品名称').fill(' 原厂滤芯套装 ')
  await button('新增产品').click()
  await acknowledge('产品名称不能重复')

  await field('输入产品名称').fill('')
  await field('输入产品名称').click()
  // The provider's own types would bring all of Node's into the console.
  const browser = cdp() as { send: (method: string, parameters: object) => Promise<unknown> }
  await browser.send('Input.imeSetComposition', {
    text: 'ruan',
    selectionStart: 4,
    selectionEnd: 4,
  })
  await browser.send('Input.dispatchKeyEvent', {
    type: 'rawKeyDown',
    key: 'Enter',
    windowsVirtualKeyCode: 229,
  })
  await browser.send('Input.insertText', { text: '软水机' })
  await userEvent.keyboard('{Enter}')
  await acknowledge('已保存')

  const added = products().nth(8)
  await added.getByRole('checkbox', { name: '安装与售后' }).click()
  await added.getByText('AI生成并保存').click()
  await acknowledge('已保存')
  await expect.element(added.getByText('已生成，请先更改')).toBeVisible()

  publishWebsite(store, website, store.now().toISOString())
  const { key, name } = website.products.at(-1)!
  expect([name, website.products.length]).toEqual(['软水机', 9])
  expect(await service.visit()).toContain('软水机')
  expect(await service.visit(`/products/${key}`)).toContain('次日上门&lt;script&gt;')
  expect(store.ledger).toHaveLength(charges)
})

test('a sync that fails part-way keeps the edits, and the next save keeps the fresh page', async () => {
  const service = await brandSignedIn()
  service.store.knowledge.get('knowledge-1')!.content = '新的换芯周期'
  let builds = 0
  vi.stubGlobal('fetch', (address: string, init?: RequestInit) =>
    address.endsWith('/generate-product-page') && ++builds === 2
      ? Promise.resolve(Response.json({ error: '所选知识条目过长' }, { status: 400 }))
      : service.fetch(address, init),
  )
  await open(TAB)
  await field('产品名称').nth(2).fill('改名一')
  await button('一键同步全部过期产品（免费）').click()
  await acknowledge('同步失败，请重试')
  await acknowledge('所选知识条目过长')
  await see('检测到 1 个产品')

  await field('产品名称').nth(3).fill('改名二')
  await button('保存产品配置').click()
  await acknowledge('已保存')
  expect(service.website.products.slice(0, 4)).toMatchObject([
    { html: expect.stringContaining('新的换芯周期') },
    { html: expect.not.stringContaining('新的换芯周期') },
    { name: '改名一' },
    { name: '改名二' },
  ])
})

test('edits outlast a build that never arrived, and batches act on the filtered list', async () => {
  const service = await brandSignedIn()
  await open(TAB)
  await field('产品名称').first().fill('未保存的名称')
  service.faults.add('PUT /api/website/categories', { kind: 'request-lost' })
  await button('AI生成并保存').click()
  await acknowledge('可能已经生效')

  await button('已隐藏').click()
  await button('全选当前筛选').click()
  await button('批量删除').click()
  await see('确定删除已选的 1 个产品？')
  await button('确定').click()
  await acknowledge('已保存')
  const saved = service.website.products
  expect([saved.length, saved[0]?.name]).toEqual([7, '未保存的名称'])
  expect(saved.every(({ visible }) => visible)).toBe(true)
})

test('who gets no answer to a build leaves its overlay, and finds the page free', async () => {
  const service = await brandSignedIn()
  await open(TAB)
  service.faults.add('POST /api/website/generate-product-page', { kind: 'silent' })
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'], shouldAdvanceTime: true })
  onTestFinished(() => void vi.useRealTimers())
  await button('AI生成并保存').click()
  const overlay = page.getByRole('dialog', { name: '正在同步生成产品页' })
  await expect.element(overlay).toBeVisible()
  vi.advanceTimersByTime(20_000)
  await button('关闭提示', overlay).click()
  await acknowledge('没有等到答复')
  await expect.element(button('AI生成并保存')).toBeEnabled()
  await expect.element(page.getByRole('dialog')).not.toBeInTheDocument()
})

test('a product that another tab has added meanwhile stays, though a save sends the whole list', async () => {
  const { website } = await brandSignedIn()
  await open(TAB)
  await field('产品名称').first().fill('改过的名称')
  const [first] = website.products
  website.products = [...website.products, { ...first!, id: 'x', key: 'x', name: '别处新增' }]
  await button('保存产品配置').click()
  await acknowledge('已保存')
  expect(website.products).toHaveLength(9)
  expect(website.products[0]?.name).toBe('改过的名称')
})
