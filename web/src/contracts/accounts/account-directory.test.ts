import { expect, test } from 'vitest'
import { parseAccountDirectory } from './account-directory.ts'

const directory = {
  accounts: [{ id: 'u1', username: 'una', role: 'user' }],
  parents: [{ id: 'a1', username: 'ada', role: 'agent' }],
  creatableRoles: ['partner', 'user'],
}

test('a directory comes through whole', () => {
  expect(parseAccountDirectory(directory)).toStrictEqual(directory)
})

test.each([
  ['账号目录响应无效', { ...directory, parents: undefined }],
  ['账号目录响应无效', { ...directory, creatableRoles: ['admin'] }],
  ['账号信息响应无效', { ...directory, accounts: [{ id: 'u1' }] }],
])('%s', (message, reply) => {
  expect(() => parseAccountDirectory(reply)).toThrow(message)
})
