import { expect, test } from 'vitest'
import { KeyedChain } from './keyed-chain.ts'

test('jobs of one key run in order, past failures, while other keys go ahead', async () => {
  const chain = new KeyedChain()
  const seen: string[] = []
  let finishFirst = (): void => {}
  const first = chain.run('a', async () => {
    await new Promise<void>((resolve) => (finishFirst = resolve))
    seen.push('first')
    throw new Error('first failed')
  })
  const second = chain.run('a', async () => seen.push('second'))
  await chain.run('b', async () => seen.push('other'))
  expect(chain.busy('a')).toBe(true)
  finishFirst()
  await expect(first).rejects.toThrow('first failed')
  await second
  expect(seen).toEqual(['other', 'first', 'second'])
  await chain.drain()
  expect(chain.busy()).toBe(false)
})
