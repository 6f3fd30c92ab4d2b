import { expect, test } from 'vitest'
import { renderHook } from 'vitest-browser-react'
import { useResource } from './useResource.ts'

test('a late reply to the former key is dropped, and a failure becomes its message', async () => {
  const answer: Record<string, (reply: string | Promise<never>) => void> = {}
  const { result, rerender } = await renderHook(
    (key = 'first') => useResource(key, () => new Promise((resolve) => (answer[key] = resolve))),
    { initialProps: 'first' },
  )
  expect(result.current).toEqual({ error: '', loading: true })

  await rerender('second')
  answer['second']!('second reply')
  await expect.poll(() => result.current.data).toBe('second reply')
  answer['first']!('first reply')
  await rerender('second')
  expect(result.current).toEqual({ data: 'second reply', error: '', loading: false })

  await rerender('third')
  expect(result.current).toEqual({ error: '', loading: true })
  answer['third']!(Promise.reject(new Error('读取失败')))
  await expect.poll(() => result.current).toEqual({ error: '读取失败', loading: false })
})
