/*
 * Drives the sign-in channel from the request to the stored file, with a fake ipc that keeps the
 * registered handler and a service that answers from a queue. Tests queue answers, call the
 * handler, and then look at what the service was asked, what the caller got and what lies in the
 * temporary folder. Two logins in one test share that folder, so the second stands for a later
 * start of the client.
 */
import { readdirSync, readFileSync, statSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import type { IpcMainInvokeEvent } from 'electron'
import { beforeEach, expect, test, vi } from 'vitest'
import type { HttpInit } from '../../core/http.ts'
import type { StringEncryption } from '../../core/string-encryption.ts'
import { keyring, temporaryFolder } from '../../core/testing.ts'
import { registerLoginBridge, type LoginBridgeOptions } from './login-bridge.ts'

const SECRET = 'abcdefghijklmnopqrstuvwxyz0123456789_-ABCDE'
const registration = (id: string) => ({ id, secret: SECRET })
const client = { id: 'owner', username: 'shili', loginUsername: '示例净水', role: 'client' }

const noKeyring: StringEncryption = { ...keyring, isEncryptionAvailable: () => false }

let root: string
beforeEach(() => {
  root = temporaryFolder()
})

/**
 * An answer may be a promise, so that a test can hold a request open and decide when the service
 * replies.
 */
type Answer = { status?: number; body: unknown } | Promise<{ status?: number; body: unknown }>

/** The login channel with a service that answers from a list. */
function login({
  encryption = keyring,
  platform = 'linux',
}: Partial<Pick<LoginBridgeOptions, 'encryption' | 'platform'>> = {}) {
  const asked: { path: string; body: Record<string, unknown> }[] = []
  const answers: Answer[] = []
  const frame = { url: 'vyr://app/login' }
  // Both members hold the same frame object on purpose. The sender check refuses a copy with equal
  // content, as the `inner` case further down shows.
  const event = { sender: { id: 1, mainFrame: frame }, senderFrame: frame }
  let handler: ((event: IpcMainInvokeEvent, request: unknown) => Promise<unknown>) | undefined
  const bridge = registerLoginBridge({
    ipc: {
      handle: (_channel, listener) => (handler = listener as typeof handler),
      removeHandler: () => (handler = undefined),
    },
    encryption,
    platform,
    root,
    apiBase: 'https://service.example',
    allowedSenders: new Set([1]),
    devUrl: undefined,
    async fetch(url, init: HttpInit = {}) {
      // Recorded before the answer is awaited, so `asked` already shows a request whose reply is
      // still held back.
      asked.push({ path: new URL(url).pathname, body: JSON.parse(init.body as string) })
      const answer = await answers.shift()
      // An empty queue counts as a dead network. A test that expects another error without
      // queueing an answer thereby also shows that the service wasn't asked.
      if (!answer) throw new Error('no network')
      return Response.json(answer.body, { status: answer.status ?? 200 })
    },
  })
  const call = (request: unknown, from: unknown = event) =>
    handler!(from as IpcMainInvokeEvent, request)
  return {
    asked,
    answers,
    bridge,
    call,
    signIn: (username = '示例净水') => call({ action: 'signIn', username, password: 'geheim' }),
  }
}

test('the registration of a client account comes back at its next sign-in, however the name is typed', async () => {
  const { asked, answers, signIn } = login()
  const reply = { token: 'token-one', user: client, deviceRegistration: registration('device-1') }
  answers.push({ body: reply }, { body: { token: 'token-two', user: client } })
  // The page gets the token and the user only; the registration from the reply must not reach it.
  expect(await signIn(' 示例净水 ')).toEqual({ token: 'token-one', user: client })
  // The first sign-in used the other name of the account, with spaces around it. This one finds
  // the registration because it was stored under each name of the user, and upper case makes no
  // difference to the key.
  await signIn('SHILI')
  expect(asked.map(({ body }) => body.deviceRegistration)).toEqual([
    undefined,
    registration('device-1'),
  ])
  const stored = readFileSync(join(root, 'login-devices.bin'))
  expect(stored.includes(SECRET)).toBe(false)
})

test('a revoked registration is replaced by one more try without it', async () => {
  const { asked, answers, signIn } = login()
  const revoked = { status: 403, body: { code: 'LOGIN_DEVICE_REVOKED', error: '设备已解绑' } }
  const fresh = (id: string) => ({
    body: { token: 'some-token', user: client, deviceRegistration: registration(id) },
  })
  // Nothing is stored yet, so a refusal as revoked has nothing to be replaced and goes straight to
  // the caller, without a second try.
  answers.push(revoked)
  await expect(signIn()).rejects.toThrow('LOGIN_DEVICE_REVOKED: 设备已解绑')
  // The first of these is stored as 'old', the second refuses 'old', the third answers the retry,
  // and the fourth answers the sign-in under the other name.
  answers.push(fresh('old'), revoked, fresh('new'), fresh('new'))
  await signIn()
  await signIn()
  await signIn('shili')
  // Five requests for four sign-ins: the refused one, the one that brings 'old', the one that
  // sends 'old', its retry without any, and the last, which sends 'new' although it uses the name
  // 'shili'.
  expect(
    asked.map(({ body }) => (body.deviceRegistration as { id: string } | undefined)?.id),
  ).toEqual([undefined, undefined, 'old', undefined, 'new'])
})

test('the newest of two sign-ins wins; the older one writes nothing', async () => {
  const { answers, asked, signIn } = login()
  let answerFirst: (answer: { body: unknown }) => void = () => {}
  answers.push(new Promise((resolve) => (answerFirst = resolve)))
  // This reply carries no registration, so a file in the folder could only come from the overtaken
  // sign-in.
  answers.push({ body: { token: 'token-two', user: { ...client, role: 'agent' } } })
  const first = signIn()
  // The first request has to be under way before the second sign-in starts. Otherwise the first
  // would be overtaken before it asks, and the second would take the answer meant for it.
  await vi.waitFor(() => expect(asked).toHaveLength(1))
  const second = signIn()
  answerFirst({
    body: { token: 'token-one', user: client, deviceRegistration: registration('device-1') },
  })
  await expect(first).rejects.toThrow('LOGIN_SESSION_CHANGED: 登录操作已变化，请重试')
  await expect(second).resolves.toMatchObject({ token: 'token-two' })
  expect(readdirSync(root)).toEqual([])
})

test('an overtaken sign-in hands out no token, and one that still waits sends no password', async () => {
  const { answers, asked, signIn } = login()
  let answerFirst: (answer: { body: unknown }) => void = () => {}
  answers.push(new Promise((resolve) => (answerFirst = resolve)))
  // Two answers are enough for three sign-ins, since the one in the middle never asks.
  answers.push({ body: { token: 'token-three', user: client } })
  const first = signIn('first')
  await vi.waitFor(() => expect(asked).toHaveLength(1))
  const calls = Promise.allSettled([first, signIn('second'), signIn('third')])
  answerFirst({ body: { token: 'token-one', user: client } })
  expect((await calls).map(({ status }) => status)).toEqual(['rejected', 'rejected', 'fulfilled'])
  // The second was still waiting for the first when the third came, so it failed at the start of
  // its turn and its password stayed here.
  expect(asked.map(({ body }) => body.username)).toEqual(['first', 'third'])
})

test('quitting during a sign-in ends it before it writes', async () => {
  const { answers, bridge, signIn } = login()
  let answer: (answer: { body: unknown }) => void = () => {}
  answers.push(new Promise((resolve) => (answer = resolve)))
  const pending = signIn()
  // Disposing raises the same count as a newer call does, so the pending sign-in is no longer the
  // newest.
  bridge.dispose()
  answer({ body: { token: 'some-token', user: client, deviceRegistration: registration('d') } })
  await expect(pending).rejects.toThrow('LOGIN_SESSION_CHANGED')
  expect(readdirSync(root)).toEqual([])
})

test('a session is resumed for client accounts only', async () => {
  const { asked, answers, call } = login()
  answers.push({ body: { token: 'new-token', user: client } })
  answers.push({ body: { token: 'new-token', user: { ...client, role: 'agent' } } })
  await expect(call({ action: 'resume', token: 'old-token' })).resolves.toMatchObject({
    token: 'new-token',
  })
  // The bridge puts /api before the path itself; the configured address has none.
  expect(asked[0]?.path).toBe('/api/auth/device-session')
  await expect(call({ action: 'resume', token: 'old-token' })).rejects.toThrow(
    'LOGIN_RESPONSE_INVALID',
  )
  // Seven characters are refused as a token. The queue is empty by now, so this message shows that
  // the check comes before the request.
  await expect(call({ action: 'resume', token: '1234567' })).rejects.toThrow('登录状态无效')
})

const partner = { ...client, role: 'partner' }
// Each row gives a name, the service's answer and the expected error; undefined leaves the queue
// empty.
test.each<[string, Answer | undefined, string]>([
  ['no network', undefined, 'LOGIN_CLOUD_UNAVAILABLE: 无法连接服务，请检查网络后重试'],
  [
    'a refusal in the words of the service',
    { status: 401, body: { code: 'BAD_PASSWORD', error: '用户名或密码错误' } },
    'BAD_PASSWORD: 用户名或密码错误',
  ],
  ['a refusal without words', { status: 500, body: null }, 'LOGIN_FAILED: 登录失败，请稍后重试'],
  ['a redirect', { status: 302, body: null }, 'LOGIN_FAILED'],
  ['a reply without a user', { body: { token: 'some-token' } }, 'LOGIN_RESPONSE_INVALID'],
  [
    'a role that has no client',
    { body: { token: 'some-token', user: { ...client, role: 'platform' } } },
    'LOGIN_RESPONSE_INVALID',
  ],
  [
    'a registration for a role that has none',
    { body: { token: 'some-token', user: partner, deviceRegistration: registration('d') } },
    'LOGIN_RESPONSE_INVALID',
  ],
  [
    'a malformed registration',
    { body: { token: 'some-token', user: client, deviceRegistration: { id: 'a_b', secret: '' } } },
    'LOGIN_RESPONSE_INVALID',
  ],
])('a sign-in fails clearly after %s', async (_what, answer, message) => {
  const { answers, signIn } = login()
  if (answer) answers.push(answer)
  // A string given to toThrow needs to be only a part of the message, which is why some rows name
  // just the code.
  await expect(signIn()).rejects.toThrow(message)
})

test('only the console in a main window may sign in, with a request of the known shape', async () => {
  const { asked, call } = login()
  const frame = { url: 'vyr://app/login' }
  const stranger = { sender: { id: 2, mainFrame: frame }, senderFrame: frame }
  // The right window, but a frame object other than its main frame, as an embedded page would
  // have.
  const inner = { sender: { id: 1, mainFrame: frame }, senderFrame: { ...frame } }
  for (const from of [stranger, inner, { ...stranger, senderFrame: null }]) {
    await expect(call({ action: 'signIn' }, from)).rejects.toThrow('UNTRUSTED_RENDERER')
  }
  // The last of these has a known action and is still refused, because of a member that doesn't
  // belong to it.
  for (const request of [null, [], { action: 'signOut' }, { action: 'signIn', url: 'x' }]) {
    await expect(call(request)).rejects.toThrow('LOGIN_REQUEST_INVALID: 登录请求无效')
  }
  // One character above the longest name allowed would do, and 101 is already refused; the empty
  // password is never sent.
  await expect(call({ action: 'signIn', username: 'x'.repeat(101), password: '' })).rejects.toThrow(
    'LOGIN_REQUEST_INVALID: 登录信息无效',
  )
  expect(asked).toEqual([])
})

test('Linux without a keyring keeps the registration under a key file of its own', async () => {
  const first = login({ encryption: noKeyring })
  first.answers.push({
    body: { token: 'some-token', user: client, deviceRegistration: registration('device-1') },
  })
  await first.signIn()
  const key = join(root, 'login-device.key')
  // The key file holds the 32 bytes of the key and nothing else.
  expect(statSync(key).size).toBe(32)
  // The mask keeps the nine permission bits: only the owner may read and write.
  expect(statSync(key).mode & 0o777).toBe(0o600)
  const blob = readFileSync(join(root, 'login-devices.bin'))
  // The file starts with nine plain characters that mark this kind of encryption.
  expect(blob.subarray(0, 9).toString()).toBe('VYRLOGIN1')

  // A new bridge has nothing in memory, so it must find both the key and the registration on disk.
  const later = login({ encryption: noKeyring })
  later.answers.push({ body: { token: 'some-token', user: client } })
  await later.signIn()
  expect(later.asked[0]?.body.deviceRegistration).toEqual(registration('device-1'))

  // A key of five bytes must end the sign-in. Making a new key instead would leave the stored
  // registrations unreadable for good.
  writeFileSync(key, 'short')
  await expect(login({ encryption: noKeyring }).signIn()).rejects.toThrow(
    'LOGIN_STORAGE_UNREADABLE',
  )
  // The file stays byte for byte, so the right key could still open it.
  expect(readFileSync(join(root, 'login-devices.bin'))).toEqual(blob)
})

test('a registration made while the keyring was locked still counts once it is open', async () => {
  const locked = login({ encryption: noKeyring })
  locked.answers.push({
    body: { token: 'some-token', user: client, deviceRegistration: registration('device-1') },
  })
  await locked.signIn()
  // With the keyring back, the file written under the key file must still be readable, or the
  // computer would count as new.
  const open = login()
  open.answers.push({ body: { token: 'some-token', user: client } })
  await open.signIn()
  expect(open.asked[0]?.body.deviceRegistration).toEqual(registration('device-1'))
})

test('elsewhere nobody signs in without the encryption of the system', async () => {
  // There is no key file to fall back on here, and the error comes before the service is asked.
  await expect(login({ encryption: noKeyring, platform: 'win32' }).signIn()).rejects.toThrow(
    'LOGIN_STORAGE_UNAVAILABLE: 本机加密服务不可用，请稍后重试',
  )
})

test('registrations that would outgrow the readable size leave the file as it is', async () => {
  const { answers, signIn } = login()
  // 300,000 characters exceed the limit of 256 * 1024 = 262,144 bytes, while the id and the secret
  // remain well formed.
  const huge = { ...registration('device-2'), note: 'x'.repeat(300_000) }
  answers.push({
    body: { token: 'some-token', user: client, deviceRegistration: registration('device-1') },
  })
  answers.push({ body: { token: 'some-token', user: client, deviceRegistration: huge } })
  await signIn()
  const before = readFileSync(join(root, 'login-devices.bin'))
  // The sign-in itself succeeds; only the new entry is not kept.
  await expect(signIn()).resolves.toMatchObject({ token: 'some-token' })
  expect(readFileSync(join(root, 'login-devices.bin'))).toEqual(before)
})

test('a full disk keeps out only those who are not known here yet', async () => {
  const reply = (id: string) => ({
    body: { token: 'some-token', user: client, deviceRegistration: registration(id) },
  })
  const first = login()
  first.answers.push(reply('device-1'))
  await first.signIn()
  const stored = readFileSync(join(root, 'login-devices.bin'))

  // Failing to encrypt stands in for the full disk, as either way the save throws an ordinary
  // error.
  const encryptString = (): never => {
    throw new Error('ENOSPC: no space left on device')
  }
  const full = login({ encryption: { ...keyring, encryptString } })
  // The first answer repeats what is stored, so nothing needs saving. The second brings another
  // registration, which has to be written and can't be.
  full.answers.push(reply('device-1'), reply('device-2'))
  await expect(full.signIn()).resolves.toMatchObject({ token: 'some-token' })
  await expect(full.signIn()).rejects.toThrow(
    'LOGIN_STORAGE_UNWRITABLE: 无法保存本机的设备登记，请检查磁盘空间和文件夹权限后重试',
  )
  // The failed save must not have cost the registration that was there before.
  expect(readFileSync(join(root, 'login-devices.bin'))).toEqual(stored)
})
