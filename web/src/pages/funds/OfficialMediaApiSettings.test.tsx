import { expect, test } from 'vitest'
import { page } from 'vitest/browser'
import { rendererErrors } from '../../diagnostics/renderer-errors.ts'
import { button, see } from '../../features/testing/page-steps.tsx'
import { open, signedIn, tick } from './testing.tsx'

const SETTINGS = '/api/settings/official-media-api'
const SECRET = 'never-to-be-seen-again'
const key = page.getByLabelText('secret_key')

async function saveSecret() {
  await open('/supplier')
  await button('更改').click()
  await key.fill(SECRET)
  await button('保存配置').click()
  await tick('已核对功能开关')
  await button('确认保存配置').click()
}

test('a secret in doubt is resent as it was, and stands in no storage, log or address', async () => {
  const service = await signedIn('platform')
  const traces = () =>
    JSON.stringify([
      Object.entries(localStorage),
      Object.entries(sessionStorage),
      document.cookie,
      rendererErrors,
      service.store.operationLogs,
      service.requests.map(({ url }) => url),
    ])
  service.faults.add(`PUT ${SETTINGS}`, { kind: 'request-lost' })
  await saveSecret()
  await see('保存结果待核对')
  expect(traces()).toContain('api.network')
  expect(traces()).not.toContain(SECRET)

  await button('重试原保存').click()
  await see('配置已保存。供应商接口已接通')
  await expect.element(key).toHaveValue('')
  expect(service.store.officialMedia.settings.secretKey).toBe(SECRET)
  expect(traces() + document.body.innerHTML).not.toContain(SECRET)
})

test('a save whose answer was lost is found in the settings', async () => {
  const service = await signedIn('platform')
  service.faults.add(`PUT ${SETTINGS}`, { kind: 'reply-lost' })
  await open('/supplier')
  await page.getByRole('switch').click()
  await button('保存配置').click()
  await tick('已核对功能开关')
  await button('确认保存配置').click()
  await see('配置已保存')
  await see('已停用')
  expect(service.store.officialMedia.settings).toMatchObject({ enabled: false, version: 2 })
})

test('a conflict after a lost answer is no refusal', async () => {
  const service = await signedIn('platform')
  service.faults.add(`PUT ${SETTINGS}`, { kind: 'reply-lost' })
  await saveSecret()
  await button('重试原保存').click()
  await see('内容已被更新')
  await button('刷新并核对当前配置').click()
  await expect.element(key).toHaveValue('')
})

test('a save that comes too late is followed by the settings as they are now', async () => {
  const service = await signedIn('platform')
  await open('/supplier')
  await page.getByRole('switch').click()
  await button('保存配置').click()
  await tick('已核对功能开关')
  const { settings } = service.store.officialMedia
  Object.assign(settings, { apiBaseUrl: 'https://new.example/', version: settings.version + 1 })
  await button('确认保存配置').click()
  await see('内容已被更新')
  await expect.element(page.getByLabelText('API 域名')).toHaveValue('https://new.example/')
})

test.each([
  [400, true],
  [409, false],
])('a refusal with %i forgets the secret', async (status, staysOpen) => {
  const service = await signedIn('platform')
  service.faults.add(`PUT ${SETTINGS}`, { kind: 'refused', status, error: '未保存' })
  await saveSecret()
  await expect.element(page.getByRole('alert')).toHaveTextContent('未保存')
  await expect.element(key).toHaveValue('')
  await expect.poll(() => key.element().matches(':enabled')).toBe(staysOpen)
})

test('a key that comes back unmasked is not shown', async () => {
  const service = await signedIn('platform')
  const flags = { enabled: true, configured: true, adapterReady: true, mode: 'manual' }
  const text = JSON.stringify({ ...service.store.officialMedia.settings, ...flags })
  service.faults.add(`GET ${SETTINGS}`, { kind: 'garbled', text }, Infinity)
  await open('/supplier')
  await see('配置返回了未脱敏密钥，已停止显示')
  expect(key.query()).toBeNull()
})
