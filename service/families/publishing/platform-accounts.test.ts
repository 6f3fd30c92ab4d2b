import { beforeEach, expect, test } from 'vitest'
import { createDemoService, type DemoService } from '../../app.ts'
import { seedAccounts } from '../../seed/accounts.ts'
import { call, signIn } from '../../testing.ts'

let service: DemoService
let token: string
beforeEach(async () => {
  service = createDemoService({ seed: seedAccounts })
  ;({ token } = await signIn(service, 'client'))
})

const post = (path: string, accountId?: string) =>
  call(service, 'POST', `/api/platform-accounts/${path}`, {
    token,
    body: accountId && { accountId, accountName: '净水小课堂', authType: 'cookie' },
  })

test('an account is bound, replaced and unbound', async () => {
  const bound = await post('zhihu/bind', 'account-1')
  expect(bound.body).toMatchObject({ platformKey: 'zhihu', status: 'active', bound: true })
  const replaced = await post(`${String(bound.body.id)}/replace`, 'account-2')
  expect(replaced.body.id).not.toBe(bound.body.id)
  await post(`${String(replaced.body.id)}/unbind`)

  const { body } = await call(service, 'GET', '/api/platform-accounts', { token })
  expect(body).toMatchObject([
    { accountId: 'account-1', status: 'unbound', bound: false },
    { accountId: 'account-2', status: 'unbound', bound: false },
  ])
  expect(await post('zhihu/bind', 'account-2')).toMatchObject({
    status: 409,
    body: { code: 'ACCOUNT_UNBOUND' },
  })
})

test.each([['bind'], ['replace']])(
  'a %s whose reply was lost is simply sent again',
  async (how) => {
    const first = how === 'bind' ? undefined : (await post('zhihu/bind', 'account-0')).body.id
    const path = first ? `${String(first)}/replace` : 'zhihu/bind'
    service.faults.add(`POST /api/platform-accounts/:id/${how}`, { kind: 'reply-lost' })
    await expect(post(path, 'account-1')).rejects.toThrow('Failed to fetch')
    expect(await post(path, 'account-1')).toMatchObject({
      status: 200,
      body: { accountId: 'account-1', status: 'active' },
    })
  },
)

test('the limit counts the accounts of one platform on one computer', async () => {
  for (const accountId of ['account-1', 'account-2', 'account-3']) {
    expect((await post('zhihu/bind', accountId)).status).toBe(201)
  }
  const code = 'PLATFORM_ACCOUNT_LIMIT_REACHED'
  expect(await post('zhihu/bind', 'account-4')).toMatchObject({ status: 409, body: { code } })
  expect((await post('sohu/bind', 'account-5')).status).toBe(201)
  ;({ token } = await signIn(service, 'client'))
  expect((await post('zhihu/bind', 'account-6')).status).toBe(201)
})
