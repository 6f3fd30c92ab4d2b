import { EventEmitter } from 'node:events'
import { expect, test } from 'vitest'
import { DebuggerTap } from './debugger-tap.ts'

function tapOn(sendCommand: () => Promise<unknown>, commandMs = 60_000) {
  const connection = Object.assign(new EventEmitter(), { sendCommand })
  return { connection, tap: new DebuggerTap({ debugger: connection as never }, { commandMs }) }
}

const never = () => new Promise<never>(() => {})

test('a command tells why it has no answer', async () => {
  const refused = tapOn(() => Promise.reject(new Error('https://secret.example'))).tap.send('A.b')
  await expect(refused).rejects.toMatchObject({ message: 'command-failed' })
  await expect(tapOn(never, 1).tap.send('A.b')).rejects.toMatchObject({ reason: 'command-timeout' })

  const { tap } = tapOn(never)
  const pending = tap.send('A.b')
  tap.cancelPending()
  await expect(pending).rejects.toMatchObject({ reason: 'cancelled' })
})

test('a tap tells events of other targets apart, and neither hears nor sends once stopped', async () => {
  const { connection, tap } = tapOn(async () => ({}))
  const heard: unknown[] = []
  tap.listen((...event) => heard.push(event))
  connection.emit('message', {}, 'A.own', { id: 1 }, '')
  connection.emit('message', {}, 'A.child', undefined, 'session')
  tap.stop()
  connection.emit('message', {}, 'A.late', {}, '')

  expect(heard).toEqual([
    ['A.own', { id: 1 }, false],
    ['A.child', {}, true],
  ])
  await expect(tap.send('A.b')).rejects.toMatchObject({ reason: 'cancelled' })
})
