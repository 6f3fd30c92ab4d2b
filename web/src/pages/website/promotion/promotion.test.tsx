import { expect, test } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { readPromotionReceipt } from '../../../contracts/website/promotion.ts'
import { button, field, see } from '../../../features/testing/page-steps.tsx'
import { brandSignedIn, open } from '../testing.tsx'
import { readabilityItems } from './readability.ts'

const TAB = '/website?tab=promotion'
const SAVE = 'PUT /api/website/promotion/settings'
const PUSH = 'POST /api/website/promotion/push-baidu'

test.each([
  [
    'reachability',
    { state: 'fail', reason: 'http_error', httpStatus: 503 },
    '站点返回错误（HTTP 503）',
    'platform',
  ],
  ['reachability', { state: 'fail', reason: 'account_expired' }, '账号已过期', 'account'],
  ['reachability', { state: 'fail', reason: 'constructor' }, '公开访问失败', 'platform'],
  ['robots', { state: 'fail', blocked: ['A', 'B'] }, '未放行：A、B', 'platform'],
  ['content', { textChars: 120, threshold: 300 }, '正文约 120 字（阈值 300 字）', undefined],
  ['content', { state: 'fail' }, '本次未能确认', 'content'],
  ['jsonLd', { state: 'pass', count: 0 }, '检出 0 处', undefined],
])('the check-up explains %s %j', (key, entry, fact, guidance) => {
  const { readability } = readPromotionReceipt({ readability: { [key]: entry } })
  expect(readabilityItems(readability!).find((item) => item.key === key)).toMatchObject({
    fact,
    guidance,
  })
})

test('a running push is followed to its end without disturbing what is being typed', async () => {
  const service = await brandSignedIn()
  await open(TAB)
  await button('推送到百度').click()
  await see('处理中 · 0 条')
  await field('TXT 备注 1').fill('先写')
  const looks = () => service.requests.filter(({ url }) => url.includes('/requests/')).length
  const before = looks()
  await expect.poll(looks).toBeGreaterThan(before)
  await userEvent.keyboard('AB')
  service.pass(4000)
  await expect.element(page.getByText('百度已接受').first()).toBeVisible()
  await expect.element(field('TXT 备注 1')).toHaveValue('先写AB')
  await expect.element(field('TXT 备注 1')).toHaveFocus()
  await expect.element(page.getByRole('radio').first()).toBeEnabled()
})

test('an unanswered push is the only one that may be sent, and goes out as it was', async () => {
  const service = await brandSignedIn()
  service.faults.add(PUSH, { kind: 'refused', status: 429, error: '请求过于频繁' })
  service.faults.add(PUSH, { kind: 'request-lost' })
  await open(TAB)
  await page.getByRole('radio', { name: '全量重推' }).click()
  await button('推送到百度（全量）').click()
  await see('上次操作尚未确认')

  await open(TAB)
  await see('上次操作尚未确认')
  await expect.element(page.getByRole('radio').first()).toBeDisabled()
  await button('推送 IndexNow').click()
  await see('请先刷新并恢复上次推广操作结果')
  await button('推送到百度（全量）').click()
  await see('请求过于频繁')
  await button('推送到百度（全量）').click()
  await see('正在处理')
  const [first, ...others] = await service.writesTo('/push-baidu')
  expect(first?.body).toEqual({ expectedVersion: '3', scope: 'all' })
  expect(others).toEqual([first, first])
})

test('a check that the service cannot do says so, and stays the one to be sent again', async () => {
  const service = await brandSignedIn()
  await open(TAB)
  const looks = () => service.requests.filter(({ url }) => url.includes('/requests/')).length
  service.faults.add('POST /api/website/promotion/check', { kind: 'refused', status: 501 })
  await button('检测公开文件').click()
  await expect.poll(looks).toBe(1)
  await expect.element(button('检测公开文件')).toBeEnabled()
  await see('公开文件检测暂不可用，请稍后重试')
  await button('推送 IndexNow').click()
  await see('请先刷新并恢复上次推广操作结果')
})

test('a lost save keeps the form and its key, never stores the token, and is found later', async () => {
  const service = await brandSignedIn()
  service.faults.add(SAVE, { kind: 'reply-lost' }, 2)
  await open(TAB)
  await page.getByLabelText('百度主动推送 Token').fill('very-secret')
  service.faults.add('GET /api/website/promotion/status', { kind: 'request-lost' }, Infinity)
  for (const name of ['保存推广配置', '保存站点验证配置']) {
    await button(name).click()
    await see('保存可能已经生效')
  }
  await expect.poll(() => service.writesTo('/settings')).toHaveLength(2)
  const [first, second] = await service.writesTo('/settings')
  expect(second).toEqual(first)
  expect(JSON.stringify(first)).not.toContain('_key')
  expect(Object.values(sessionStorage)).toEqual([first?.key])

  service.faults.clear()
  await open(TAB)
  await see('上次推广配置已保存')
  expect(sessionStorage).toHaveLength(0)
})

test('a save that never arrived is called open once, and no success', async () => {
  const service = await brandSignedIn()
  await open(TAB)
  await field('IndexNow Key').fill('key-0001')
  service.faults.add(SAVE, { kind: 'request-lost' })
  service.faults.add('GET /api/website/promotion/status', { kind: 'request-lost' }, Infinity)
  await button('保存推广配置').click()
  await see('保存可能已经生效')

  service.faults.clear()
  await open(TAB)
  await expect.element(page.getByRole('alert')).toHaveTextContent('上次保存结果尚未确认')
  await open(TAB)
  await expect.element(field('IndexNow Key')).toBeEnabled()
  await expect.element(page.getByText('尚未确认')).not.toBeInTheDocument()
})

test('without an own domain only the check-up can run', async () => {
  const service = await brandSignedIn()
  service.website.domain = ''
  await open(TAB)
  await button('重新检测').click()
  await expect.element(button('检测中…')).toBeDisabled()
  await expect.element(button('检测公开文件')).toBeDisabled()
  await expect.element(field('IndexNow Key')).toBeDisabled()
})
