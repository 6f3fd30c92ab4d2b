import { expect, test, vi } from 'vitest'
import { page } from 'vitest/browser'
import { ConsoleApi } from '../../../api/index.ts'
import { see } from '../../../features/testing/page-steps.tsx'
import { AffixPage } from '../affixes/AffixPage.tsx'
import { button, open, signedIn } from '../testing.tsx'

const CLEAR = 'POST /api/brand-keywords/library-clear'
const openPage = () => open(<AffixPage kind="prefix" />)

async function confirmClear() {
  await openPage()
  await button('清空词库').click()
  await page.getByLabelText('输入清空确认').fill('清空 ')
  await expect.element(button('确认清空')).toBeDisabled()
  await page.getByLabelText('输入清空确认').fill('清空')
  await button('确认清空').click()
}

test('a clear without an answer is checked by the same request, and spares newer words', async () => {
  const service = await signedIn()
  service.faults.add(CLEAR, { kind: 'reply-lost' })
  await confirmClear()
  await see('清空结果暂未确认')
  await see('暂无前置修饰词')

  await openPage()
  await page.getByLabelText('添加前置修饰词').fill('上门，上门')
  await button('添加入库').click()
  await see('已添加 1 条前置修饰词')
  await button('知道了').click()
  service.faults.add(CLEAR, { kind: 'refused', status: 429, error: '请求过多' })
  await button('清空词库（待核对）').click()
  await button('核对原清空操作').click()
  await see('不会清理后来新增的词条。请求过多')
  await button('核对原清空操作').click()
  await see('词库清空完成')

  const [first, ...resent] = await service.textsTo('/library-clear')
  expect(resent).toEqual([first, first])
  expect([...service.store.affixes.values()].map(({ word }) => word)).toContain('上门')
})

test('a refusal ends the attempt', async () => {
  const service = await signedIn()
  service.faults.add(CLEAR, { kind: 'refused', status: 409, error: '词库已变化' })
  await confirmClear()
  await see('词库已变化')
  await expect.element(button('重新预览')).toBeVisible()
  await expect.element(button('确认清空')).toBeDisabled()
})

test('nothing is cleared when the attempt can not be kept', async () => {
  const service = await signedIn()
  vi.spyOn(Storage.prototype, 'setItem').mockImplementation(() => {
    throw new DOMException('full', 'QuotaExceededError')
  })
  await confirmClear()
  await see('尚未发送清空请求')
  expect(await service.textsTo('/library-clear')).toEqual([])
})

const BLOCKER = {
  kind: 'generation',
  count: 1,
  message: '词库正在使用',
  href: '/generation/articles',
}

test.each([
  ['预览不属于当前账号或范围', { ownerId: 'somebody-else' }],
  ['预览不属于当前账号或范围', { scope: 'suffixes' }],
  ['词库正在使用', { blockers: [BLOCKER] }],
])('%s: a preview with %j can not be confirmed', async (message, change) => {
  const service = await signedIn()
  const preview = await ConsoleApi.wordLibraryClearPreview('prefixes')
  const text = JSON.stringify({ ...preview, ...change })
  service.faults.add('GET /api/brand-keywords/library-clear/preview', { kind: 'garbled', text })
  await openPage()
  await button('清空词库').click()
  await see(message)
  await expect.element(page.getByLabelText('输入清空确认')).not.toBeInTheDocument()
})

test('the receipt of another request settles nothing', async () => {
  const service = await signedIn()
  const text = JSON.stringify({
    requestId: crypto.randomUUID(),
    scope: 'prefixes',
    deleted: { keywords: 0, questions: 0, prefixes: 1, suffixes: 0 },
    affectedTemplates: 0,
    replayed: false,
  })
  service.faults.add(CLEAR, { kind: 'garbled', text })
  await confirmClear()
  await see('清空回执不匹配')
  await expect.element(button('核对原清空操作')).toBeEnabled()
})
