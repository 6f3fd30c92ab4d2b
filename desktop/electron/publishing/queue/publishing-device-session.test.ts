import { expect, test } from 'vitest'
import { monitorDeviceRefusalText, monitorExecutionBlock } from './publishing-device-session.ts'

test('monitoring is blocked in our own words, never in those of the service', () => {
  const impersonated = monitorExecutionBlock({ publishingExecution: 'impersonated' })
  const unregistered = monitorExecutionBlock({ publishingExecution: 'unregistered' })
  expect(monitorExecutionBlock({})).toBe('')
  expect(monitorDeviceRefusalText(impersonated)).toContain('代登录会话')
  expect(monitorDeviceRefusalText('请访问 https://example.com')).toBe(unregistered)
})
