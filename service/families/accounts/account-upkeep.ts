import { Hono } from 'hono'
import { found, readBody, Refusal, type ServiceEnv } from '../../http.ts'
import { caller, endSessions } from '../../sessions.ts'
import type { Store } from '../../store.ts'
import { checkQuota } from './account-creation.ts'
import { loginAccount, type Account } from './accounts.ts'
import { clientsOf } from './login-groups.ts'
import { describeWrite } from '../settings/write-log.ts'

/** What operators do to several accounts at once. */
export function routes(store: Store) {
  const app = new Hono<ServiceEnv>()

  const agentNamed = (id: unknown) =>
    found(store.accounts.get(String(id)), ({ role }) => role === 'agent')
  const accountsOf = (agent: Account) =>
    [...store.accounts.values()].filter(({ agentId }) => agentId === agent.id)

  app.post('/auth/accounts/clear-independent-model-marks', async (c) => {
    const operator = caller(c, 'platform', 'agent')
    const { dryRun, confirm, agentId } = await readBody(c)
    const isPlatform = operator.role === 'platform'
    // An agent clears what its own list shows, which leaves out the users of its partners.
    const marked = accountsOf(isPlatform ? agentNamed(agentId) : operator).filter(
      ({ role, independentModel, partnerId }) =>
        role === 'user' && independentModel && (isPlatform || !partnerId),
    )
    if (dryRun === true) return c.json({ count: marked.length })
    if (confirm !== true) throw new Refusal(400, '请确认后再清除')
    for (const user of marked) user.independentModel = false
    const detail = `${marked.length} 个网页用户`
    describeWrite(c, { category: 'accounts', action: '清除独立模型误标', detail })
    return c.json({ cleared: marked.length })
  })

  app.get('/auth/agent-accounts', (c) => {
    caller(c, 'platform')
    const accounts = accountsOf(agentNamed(c.req.query('agentId')))
    return c.json(accounts.map(({ id, username, role }) => ({ id, username, accountType: role })))
  })

  app.post('/auth/migrate-account', async (c) => {
    caller(c, 'platform')
    const { sourceAgentId, targetAgentId, accountId, accountType } = await readBody(c)
    const [source, target] = [agentNamed(sourceAgentId), agentNamed(targetAgentId)]
    const account = found(
      accountsOf(source).find(({ id }) => id === accountId),
      ({ role }) => role === accountType && role !== 'partner',
    )
    if (target === source || target.status !== 'active') throw new Refusal(409, '目标代理商不可用')

    // A login group has one agent, so it moves as a whole. Its partner stays behind.
    const login = loginAccount(store, account)
    const owners = { agentId: target.id, partnerId: undefined }
    if (login.role === 'user') checkQuota(store, owners)
    const moved = [login, ...clientsOf(store, login)]
    for (const one of moved) Object.assign(one, owners)
    endSessions(store, login)
    const detail = `${login.username}：${source.username} → ${target.username}`
    describeWrite(c, { category: 'accounts', action: '迁移账号', detail })
    return c.json({ affectedCount: moved.length })
  })

  return app
}
