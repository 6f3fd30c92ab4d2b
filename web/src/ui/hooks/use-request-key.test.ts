import { act } from 'react'
import { expect, test } from 'vitest'
import { renderHook } from 'vitest-browser-react'
import { ApiError } from '../../api/request.ts'
import { noteWriteFailure } from '../../api/write-outcome.ts'
import type { Step } from '../../session/session-scope.ts'
import { useRequestKey } from './use-request-key.ts'

const step: Step = (start) => start(step)

test.each([
  ['the service refuses the repetition', new ApiError(409, '名称已被使用'), false],
  ['a proxy turns it away', new ApiError(403, '<html>'), true],
])('what was sent without an answer stays open: %s', async (_case, refusal, isOpen) => {
  const { result } = await renderHook(() => useRequestKey())
  const failWith = (failure: Error) =>
    act(async () => {
      noteWriteFailure(failure)
      const sending = result.current.send(step, 'same', () => Promise.reject(failure))
      await expect(sending).rejects.toBe(failure)
    })
  await failWith(new TypeError('Failed to fetch'))
  expect(result.current.isOpen).toBe(true)
  await failWith(refusal)
  expect(result.current.isOpen).toBe(isOpen)
})
