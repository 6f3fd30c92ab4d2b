/*
 * Binds an account through the demo bridge by the same facet calls as the console makes, with the
 * service stubbed, and checks which requests get out.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { stubService } from '../../api/testing/stub-service.ts'
import { readBridgeCapabilities } from '../../session/runtime-mode.ts'
import { callFacet } from '../../session/bridge.ts'
import { createDemoBridge } from './demo-bridge.ts'

afterEach(() => vi.unstubAllGlobals())

test('an account is bound through the demo as through the host', async () => {
  const row = { id: 'row-1', accountName: '净水问答', status: 'active' }
  const requests = stubService({ 'POST /platform-accounts/zhihu/bind': row })
  const bridge = createDemoBridge()
  expect(readBridgeCapabilities(bridge)?.platformAuth).toBe(true)

  const { auth } = bridge
  const request = { platformKey: 'zhihu', requestId: 'request-1' } as const
  const { operationId } = await callFacet(auth.start('token', request))
  // One look is enough, because the demo turns a waiting login into a ready one on the first
  // `status`.
  expect(await callFacet(auth.status('token', operationId))).toMatchObject({ status: 'ready' })
  const bound = await callFacet(auth.complete('token', operationId, '净水问答'))
  expect(bound).toMatchObject({ status: 'completed', account: row })
  // The full list of requests: starting and looking stay in the browser, and only `complete`
  // reaches the service.
  expect(requests).toEqual(['POST /platform-accounts/zhihu/bind'])
})
