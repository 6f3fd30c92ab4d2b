import { isWhole, oneOf } from '#bridge/shapes.ts'
import { Hono } from 'hono'
import type { ControlChannel } from '../../control-channel.ts'
import {
  assertCurrent,
  found,
  isList,
  isName,
  readBody,
  Refusal,
  type ServiceContext,
  type ServiceEnv,
} from '../../http.ts'
import { caller, endSessions, type Device } from '../../sessions.ts'
import type { Store } from '../../store.ts'
import { randomSecret } from '../../support/bytes.ts'
import { userRecord, type Account } from './accounts.ts'
import { describeWrite } from '../settings/write-log.ts'

/** The web user that the route names. Only the platform looks into login groups. */
export function groupOwner(store: Store, c: ServiceContext): Account {
  caller(c, 'platform')
  return found(store.accounts.get(c.req.param('id') ?? ''), ({ role }) => role === 'user')
}

export function clientsOf(store: Store, user: Account): Account[] {
  return [...store.accounts.values()].filter(({ webAccountId }) => webAccountId === user.id)
}

export function devicesOf(store: Store, user: Account): Device[] {
  return [...store.devices.values()].filter(
    ({ accountId }) => store.accounts.get(accountId)?.webAccountId === user.id,
  )
}

export function routes(store: Store, control: ControlChannel) {
  const app = new Hono<ServiceEnv>().basePath('/auth/accounts/:id/login-group')

  const changed = (c: ServiceContext, user: Account, action: string) => {
    user.loginGroupRevision = revisionOf(user) + 1
    describeWrite(c, { category: 'accounts', action, detail: user.username })
    return c.json(groupRecord(store, user))
  }

  app.get('/', (c) => c.json(groupRecord(store, groupOwner(store, c))))

  app.put('/', async (c) => {
    const user = groupOwner(store, c)
    const {
      revision,
      clientAccountIds: ids,
      defaultClientAccountId,
      platformAccountLimit,
    } = await readBody(c)
    assertCurrent(revision, revisionOf(user))
    if (!isList(ids, isName, 0, 1000) || !isWhole(platformAccountLimit, 1, 100)) {
      throw new Refusal(400, '关联配置格式无效')
    }
    const defaultId = ids.find((id) => id === defaultClientAccountId)
    if (ids.length > 0 && !defaultId) throw new Refusal(400, '默认客户端必须是已关联的客户端')
    const clients = ids.map((id) => linkable(store, user, id))

    for (const client of clientsOf(store, user)) {
      if (!clients.includes(client)) unlink(store, client)
    }
    for (const client of clients) {
      Object.assign(client, {
        webAccountId: user.id,
        expiresAt: user.expiresAt,
        platformAccountLimit,
      })
    }
    Object.assign(user, { defaultClientId: defaultId, platformAccountLimit })
    return changed(c, user, '保存统一登录')
  })

  app.patch('/devices/:deviceId', async (c) => {
    const user = groupOwner(store, c)
    const device = found(devicesOf(store, user).find(({ id }) => id === c.req.param('deviceId')))
    const { revision, clientAccountId, status } = await readBody(c)
    assertCurrent(revision, revisionOf(user))
    if (!oneOf(['active', 'revoked'])(status)) throw new Refusal(400, '设备状态无效')
    if (device.status !== 'active') throw new Refusal(409, '设备已撤销，不能再分配')
    device.accountId = found(clientsOf(store, user).find(({ id }) => id === clientAccountId)).id
    device.status = status
    if (status === 'revoked') control.disconnect(device.id, 1008)
    return changed(c, user, status === 'revoked' ? '撤销设备' : '分配设备')
  })

  return app
}

function revisionOf(user: Account): number {
  return user.loginGroupRevision ?? 1
}

function groupRecord(store: Store, user: Account) {
  const clients = clientsOf(store, user)
  const first = clients.find(({ id }) => id === user.defaultClientId)
  return {
    revision: revisionOf(user),
    username: user.username,
    clientAccounts: clients.map((client) => userRecord(store, client)),
    defaultClientAccountId: first?.id ?? '',
    platformAccountLimit: (first ?? user).platformAccountLimit ?? 1,
    devices: devicesOf(store, user).map(({ id, name, status, accountId, lastSeenAt }) => ({
      id,
      name,
      status,
      clientAccountId: accountId,
      lastSeenAt,
    })),
  }
}

function linkable(store: Store, user: Account, id: string): Account {
  const client = found(
    store.accounts.get(id),
    ({ role, agentId }) => role === 'client' && agentId === user.agentId,
  )
  if (client.webAccountId && client.webAccountId !== user.id) {
    throw new Refusal(409, `客户端「${client.username}」已关联其他网页用户`)
  }
  return client
}

/** The web user's password stops opening the client, and no older one of its own comes back. */
function unlink(store: Store, client: Account): void {
  client.webAccountId = undefined
  client.password = randomSecret()
  endSessions(store, client)
}
