import { expect, test, vi } from 'vitest'
import { createServiceRequest } from './channel/service-request.ts'
import { RepeatedRequest } from './repeated-request.ts'
import { refusal } from './testing.ts'

test('only the very reply that came last is not read again', async () => {
  const replies: [status: number, body: string][] = [
    [200, '["一"]'],
    [200, '["一"]'],
    // What is refused means something else, in whatever words.
    [409, '["一"]'],
    [200, '["二"]'],
    [200, '["一"]'],
  ]
  const request = createServiceRequest({
    apiBase: 'http://127.0.0.1:8787',
    fetch: async () => {
      const [status, body] = replies.shift()!
      return new Response(body, { status })
    },
    token: 'token',
    assertCurrent: () => {},
    onExpired: () => {},
  })
  const read = vi.fn((reply: unknown) => ({ reply }))
  const repeated = new RepeatedRequest(read)
  const send = () => repeated.send({ request }, '/list')

  const first = await send()
  expect(first).toEqual({ reply: ['一'] })
  expect(await send()).toBe(first)
  await expect(send()).rejects.toEqual(refusal('CLOUD_REQUEST_FAILED'))
  expect([await send(), await send()]).toEqual([{ reply: ['二'] }, { reply: ['一'] }])
  expect(read).toHaveBeenCalledTimes(3)
})
