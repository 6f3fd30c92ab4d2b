/*
 * Sends four requests as a platform account and expects one operation log from them: the GET is no
 * write, the empty PUT is refused, and the second POST repeats the first one's idempotency key.
 */
import { expect, test } from 'vitest'
import { createDemoService } from '../../app.ts'
import { call, signIn } from '../../testing.ts'

test('a write is logged once; a read, a refusal and a repeat are not', async () => {
  const service = createDemoService()
  const { token } = await signIn(service, 'platform')
  const before = service.store.operationLogs.length
  const headers = { 'Idempotency-Key': 'request-0001' }
  const path = '/api/official-media/admin/resources/enable-deliverable'

  await call(service, 'GET', '/api/settings/llm', { token })
  await call(service, 'PUT', '/api/settings/llm', { token, body: {} })
  await call(service, 'POST', path, { token, headers, body: {} })
  await call(service, 'POST', path, { token, headers, body: {} })

  // Only logs added since the count was taken are compared, and toMatchObject also checks the
  // array's length.
  expect(service.store.operationLogs.slice(before)).toMatchObject([
    { category: 'media', action: '提交媒体目录' },
  ])
})
