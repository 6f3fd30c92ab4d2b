import { expect, test } from 'vitest'
import { page } from 'vitest/browser'
import { open } from '../../features/testing/open-page.tsx'
import { see } from '../../features/testing/page-steps.tsx'
import { DouyinShareSettingsPage } from './DouyinShareSettingsPage.tsx'
import { click, signedIn } from './testing.tsx'

test('only stored credentials are tested, and a stored secret stays until it is cleared', async () => {
  const { store } = await signedIn('platform')
  await open(<DouyinShareSettingsPage />)
  await see('尚未完整配置')
  const secret = page.getByLabelText('Client Secret（应用密钥）')
  await page.getByLabelText('Client Key').fill(' awdemo ')
  await secret.fill('the-secret')
  await expect.element(page.getByRole('button', { name: '测试连通性' })).toBeDisabled()
  await click('保存配置')
  await click('测试连通性')
  await see('连通性检测：图文分享能力已开通')
  await expect.element(secret).toHaveValue('')

  await click('保存配置')
  await see('抖音开放平台配置已保存。')
  expect(store.douyinApp).toMatchObject({ clientKey: 'awdemo', clientSecret: 'the-secret' })
  await page.getByLabelText('清除已保存的 Client Secret').click()
  await click('保存配置')
  await see('尚未完整配置')
  expect(store.douyinApp.clientSecret).toBe('')
})

test('nothing can be typed that the first reading would replace', async () => {
  const { faults } = await signedIn('platform')
  faults.add('GET /api/settings/douyin-share', { kind: 'refused', status: 503 })
  await open(<DouyinShareSettingsPage />)
  await see('服务暂时不可用')
  await expect.element(page.getByLabelText('Client Key')).toBeDisabled()
  await click('刷新配置')
  await expect.element(page.getByLabelText('Client Key')).toBeEnabled()
})
