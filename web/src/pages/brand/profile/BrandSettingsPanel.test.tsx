import { expect, test } from 'vitest'
import { page } from 'vitest/browser'
import { see } from '../../../features/testing/page-steps.tsx'
import { button, open, signedIn } from '../testing.tsx'
import { BrandSettingsPanel } from './BrandSettingsPanel.tsx'

const pickLogo = (file: File) =>
  page.elementLocator(document.querySelector('[type=file]')!).upload(file)

test('a save sends what was changed, and waits for the logo', async () => {
  const service = await signedIn()
  await open(<BrandSettingsPanel />)
  await button('保存配置').click()
  await see('配置未修改')
  await page.getByLabelText('地址').fill('')

  await pickLogo(new File(['x'], 'logo.svg', { type: 'image/svg+xml' }))
  await see('请选择 PNG、JPG、GIF 或 WebP 图片')
  service.faults.add('POST /api/settings/brand-logo', { kind: 'reply-lost' })
  await pickLogo(new File(['x'], 'logo.png', { type: 'image/png' }))
  await see('没有收到答复，请重试上传')
  await expect.element(button('保存配置')).toBeDisabled()
  await button('重试上传').click()
  await button('保存配置').click()
  await see('配置已保存')

  const [first, second] = await service.textsTo('/brand-logo')
  expect(second?.key).toBe(first?.key)
  const saves = await service.textsTo('/settings/brand')
  expect(saves.map(({ body }): unknown => JSON.parse(body))).toEqual([
    { contactAddress: '', logoUrl: expect.stringMatching(/^\/uploads\//u) },
  ])
})

test("another user's profile is not shown", async () => {
  const service = await signedIn()
  const text = JSON.stringify({ userId: 'other', brandName: '别家' })
  service.faults.add('GET /api/settings/brand', { kind: 'garbled', text })
  await open(<BrandSettingsPanel />)
  await see('品牌配置账号不匹配')
  await expect.element(page.getByLabelText('品牌名')).toHaveValue('')
})
