import { expect, test } from 'vitest'
import { parseOperationLogPage } from './operation-logs.ts'

test('entries that the service numbers keep ids of their own', () => {
  const { items } = parseOperationLogPage({ items: [{ id: 7 }, { id: 'a' }], total: 2 })
  expect(items.map(({ id }) => id)).toEqual(['7', 'a'])
})
