import { hasOnlyKeys } from '#bridge/shapes.ts'
import { Hono } from 'hono'
import { CREATABLE_ROLES, createAccount, readAccountFields } from './account-creation.ts'
import { loginAccount, manages, userRecord, type Account, type Role } from './accounts.ts'
import { found, readBody, Refusal, type ServiceContext, type ServiceEnv } from '../../http.ts'
import { caller, endSessions } from '../../sessions.ts'
import type { Store } from '../../store.ts'
import { logOperation } from './operation-logs.ts'

/** The accounts that pages list, and change, role by role. */
const LISTS = {
  agents: 'agent',
  partners: 'partner',
  users: 'user',
  'client-users': 'client',
} as const

export function routes(store: Store) {
  const app = new Hono<ServiceEnv>()

  const operatorOf = (c: ServiceContext) => caller(c, 'platform', 'agent', 'partner')
  const managedBy = (operator: Account) =>
    [...store.accounts.values()].filter(
      (account) =>
        manages(operator, account) || (account === operator && account.role === 'platform'),
    )
  const named = (c: ServiceContext) => {
    const id = c.req.param('id')
    return found(managedBy(operatorOf(c)).find((account) => account.id === id))
  }
  const row = (account: Account) => userRecord(store, account)

  const create = async (c: ServiceContext, listed?: Role) => {
    const operator = operatorOf(c)
    const body = await readBody(c)
    const account = createAccount(store, operator, listed ?? body.role, body)
    const { username: detail } = account
    logOperation(store, operator, { category: 'accounts', action: '创建账号', detail })
    return c.json(row(account), 201)
  }

  const update = async (c: ServiceContext) => {
    const operator = operatorOf(c)
    const account = named(c)
    const fields = readAccountFields(store, await readBody(c), account)
    if (account === operator && fields.status === 'disabled') {
      throw new Refusal(409, '不能停用当前登录的账号')
    }
    if (account.role === 'user' && fields.independentModel !== undefined) {
      const mayChange =
        operator.role === 'platform' || (operator.role === 'agent' && !fields.independentModel)
      if (!mayChange) throw new Refusal(403, '独立模型标记只能由平台开启')
    }
    const { password, ...others } = fields
    Object.assign(account, others)
    if (password !== undefined) loginAccount(store, account).password = password
    for (const client of store.accounts.values()) {
      // Both ends of one login run out together.
      if (client.webAccountId === account.id) client.expiresAt = account.expiresAt
    }
    const signsOut = fields.password ?? fields.expiresAt ?? fields.status
    if (signsOut !== undefined && account !== operator) endSessions(store, account)
    return c.json(row(account))
  }

  app.get('/auth/accounts', (c) => {
    const operator = operatorOf(c)
    const accounts = managedBy(operator).map(row)
    return c.json({
      accounts,
      parents: accounts.filter(({ role }) => role === 'agent' || role === 'partner'),
      creatableRoles: CREATABLE_ROLES[operator.role],
    })
  })
  app.post('/auth/accounts', (c) => create(c))
  app.patch('/auth/accounts/:id', async (c) => {
    const account = caller(c)
    const body = await readBody(c)
    // The one thing that users decide for themselves.
    const ownChoice =
      account.id === c.req.param('id') && hasOnlyKeys(body, ['manualPublishConfirm'])
    if (!ownChoice) return update(c)
    Object.assign(account, readAccountFields(store, body, account))
    return c.json(row(account))
  })

  for (const [path, role] of Object.entries(LISTS)) {
    app.get(`/auth/${path}`, (c) => {
      const operator = operatorOf(c)
      // An agent's list of users leaves out those of its partners.
      const isDirect = ({ partnerId }: Account) =>
        role !== 'user' || operator.role !== 'agent' || !partnerId
      const accounts = managedBy(operator).filter((account) => account.role === role)
      return c.json(accounts.filter(isDirect).map(row))
    })
    app.post(`/auth/${path}`, (c) => create(c, role))
    app.put(`/auth/${path}/:id`, update)
    app.delete(`/auth/${path}/:id`, (c) => {
      const operator = operatorOf(c)
      const { id } = found(named(c), (account) => account !== operator)
      for (const account of store.accounts.values()) {
        const owners = [account.id, account.agentId, account.partnerId, account.webAccountId]
        if (owners.includes(id)) store.accounts.delete(account.id)
      }
      return c.json({ ok: true })
    })
  }

  app.get('/auth/partners/:id/users', (c) => {
    const partner = named(c)
    const users = [...store.accounts.values()].filter(
      ({ role, partnerId }) => role === 'user' && partnerId === partner.id,
    )
    return c.json(users.map(row))
  })

  return app
}
