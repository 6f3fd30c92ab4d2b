import { once } from 'node:events'
import { afterEach, beforeEach, expect, test } from 'vitest'
import { WebSocket } from 'ws'
import { createDemoService, type DemoService } from './app.ts'
import { listen, type ListeningService } from './listen.ts'
import { DEMO_IDS } from './seed/accounts.ts'
import { call, signIn } from './testing.ts'

let service: DemoService
let server: ListeningService
beforeEach(async () => {
  service = createDemoService()
  server = await listen(service)
})
afterEach(() => server.close())

type Message = Record<string, unknown>

/** A client on the control channel that carries out every command, unless told otherwise. */
async function connect(token: string, status = 'completed') {
  const socket = new WebSocket(`${server.origin.replace('http', 'ws')}/api/desktop/control`)
  const heard: Message[] = []
  socket.on('message', (data) => {
    const message = JSON.parse((data as Buffer).toString()) as Message
    heard.push(message)
    if (message.type !== 'command') return
    for (const step of ['received', status]) {
      socket.send(JSON.stringify({ type: 'ack', id: message.id, status: step, reason: 'busy' }))
    }
  })
  await once(socket, 'open')
  const closed = once(socket, 'close').then(([code]) => code as number)
  socket.send(JSON.stringify({ type: 'authenticate', token, capabilities: ['report-status', 'x'] }))
  await Promise.race([once(socket, 'message'), closed])
  return { socket, heard, closed }
}

test('a command reaches the client, and its outcome and later reports come back', async () => {
  const { token } = await signIn(service, 'client')
  const { heard } = await connect(token)
  const command = await service.control.send(DEMO_IDS.client, 'report-status')

  expect(heard[0]).toMatchObject({ type: 'ready', protocol: 1 })
  expect(heard[1]).toMatchObject({ type: 'command', id: command.id, kind: 'report-status' })
  expect(command).toMatchObject({ status: 'completed', receivedAt: expect.any(String) })

  const report = { id: command.id, kind: command.kind, status: 'running', revision: 1 }
  const foreign = { ...report, id: crypto.randomUUID() }
  const { body } = await call(service, 'POST', '/api/desktop/monitor-control/results', {
    token,
    body: { results: [report, foreign] },
  })
  expect(body).toEqual({
    acknowledged: [{ id: command.id, revision: 1 }],
    rejected: [{ id: foreign.id, revision: 1 }],
  })
  expect(command.operation).toMatchObject({ status: 'running' })
})

test('commands that cannot be carried out say why', async () => {
  const send = (kind: string) => service.control.send(DEMO_IDS.client, kind)
  expect(await send('report-status')).toMatchObject({ status: 'failed', reason: 'offline' })
  const { token } = await signIn(service, 'client')
  const { socket } = await connect(token, 'failed')
  expect(await send('start-publishing')).toMatchObject({ reason: 'unsupported-client' })
  expect(await send('report-status')).toMatchObject({ status: 'failed', reason: 'busy' })

  socket.removeAllListeners('message')
  const unanswered = send('report-status')
  socket.terminate()
  expect(await unanswered).toMatchObject({ status: 'unconfirmed', reason: 'disconnected' })
})

test('a connection ends for good when its token is refused or the computer connects anew', async () => {
  const stranger = await connect('not-a-token')
  expect(await stranger.closed).toBe(1008)
  const { token } = await signIn(service, 'client')
  const first = await connect(token)
  await connect(token)
  expect(await first.closed).toBe(4001)
})

test('a lost reply breaks the connection', async () => {
  service.faults.add('GET /api/settings/platform-brand', { kind: 'reply-lost' })
  const address = `${server.origin}/api/settings/platform-brand`
  await expect(fetch(address)).rejects.toThrow('fetch failed')
  expect((await fetch(address)).status).toBe(200)
})
