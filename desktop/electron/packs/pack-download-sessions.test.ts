import { expect, test } from 'vitest'
import { PackDownloadSessions } from './pack-download-sessions.ts'

test('packs are downloaded with the newest login, and only its changes are told', () => {
  const told: (string | undefined)[] = []
  const sessions = new PackDownloadSessions(() => told.push(sessions.current()?.token))
  const login = (token: string) => ({ ownerId: 'owner', token })
  sessions.bind(1, login('first-token'))
  sessions.bind(2, login('second-token'))
  sessions.bind(1, login('first-token'))
  sessions.bind(3, login('short'))
  sessions.bind(1, login('third-token'))
  sessions.detach(2)
  sessions.detach(1)
  expect(told).toEqual(['first-token', 'second-token', 'third-token', undefined])
})
