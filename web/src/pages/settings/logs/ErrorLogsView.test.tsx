import '../../../styles/index.css'
import { expect, test } from 'vitest'
import { page } from 'vitest/browser'
import { open, signedIn } from '../../../features/testing/open-page.tsx'
import { button, clickTwice, see } from '../../../features/testing/page-steps.tsx'
import { formatLogTime, guessErrorCategory } from './error-log-texts.ts'
import { ErrorLogsView } from './ErrorLogsView.tsx'

const UPLOAD = 'POST /api/error-logs'
const openDetail = (text: string) =>
  button('查看详情', page.getByRole('listitem').filter({ hasText: text })).click()

test('a report in doubt is sent again as it was; one that is refused for good is made anew', async () => {
  const service = await signedIn('user')
  const before = service.store.errorLogs.size
  await open(<ErrorLogsView />)
  await button('确认上传').click()
  await see('没有识别到明确错误')

  await page.getByLabelText('问题描述', { exact: true }).fill('保存时卡住 token=planted-secret')
  service.faults.add(UPLOAD, { kind: 'refused', status: 413, error: '错误日志过大' })
  await button('确认上传').click()
  await see('错误日志过大')
  service.faults.add(UPLOAD, { kind: 'reply-lost' })
  await button('确认上传').click()
  await see('上传结果尚未确认')
  await expect.element(page.getByLabelText('问题描述', { exact: true })).toBeDisabled()
  await expect.element(button('重新收集')).toBeDisabled()
  await clickTwice(button('确认上传'))
  await see('错误日志上传成功')
  await expect.element(page.getByRole('listitem').first()).toHaveTextContent('保存时卡住')

  const [refused, lost, ...resent] = await service.writesTo('/error-logs')
  expect(resent).toEqual([lost])
  expect(lost?.body.clientEventId).not.toBe(refused?.body.clientEventId)
  expect(JSON.stringify(lost)).not.toContain('planted')
  expect(service.store.errorLogs.size).toBe(before + 1)
})

test('a log without content can be settled, and a failed save loses nothing typed', async () => {
  const service = await signedIn('platform')
  await open(<ErrorLogsView />)
  await openDetail('一片空白')
  await see('暂无日志内容')
  await page.getByLabelText('处理状态').selectOptions('已解决')
  await page.getByLabelText('处理备注').fill('请清理缓存')
  const log = [...service.store.errorLogs.values()].find(({ logContent }) => logContent === '')!
  Object.assign(log, { resolutionNote: '同事在看', version: log.version + 1 })
  await button('保存处理结果').click()
  await see(/别处保存的最新处理结果.*同事在看/u)
  await button('保存处理结果').click()
  await see('处理状态已保存')
  expect(log).toMatchObject({ status: 'resolved', resolutionNote: '请清理缓存' })

  await service.signIn('shop')
  await open(<ErrorLogsView />)
  await openDetail('一片空白')
  await see('请清理缓存')
  expect(button('保存处理结果').query()).toBeNull()
})

test('categories are guessed in a fixed order, and times are Beijing’s', () => {
  expect(['平台登录失败', 'Cookie timeout', '别的'].map(guessErrorCategory)).toEqual([
    'publishing',
    'auth',
    'other',
  ])
  expect(['2024-05-06T06:03:05Z', '昨天', ''].map(formatLogTime)).toEqual([
    '2024/05/06 14:03:05（UTC+8）',
    '昨天',
    '-',
  ])
})
