import { isWhole } from '#bridge/shapes.ts'
import { Hono } from 'hono'
import type { Account } from '../accounts/accounts.ts'
import { readBody, Refusal, type ServiceEnv } from '../../http.ts'
import { caller } from '../../sessions.ts'
import type { Store } from '../../store.ts'

/** Unit prices of the paid actions, in credits. */
export const CREDIT_COSTS = {
  generation: 10,
  keyword: 5,
  monitor: 3,
  command_prompt: 1,
  website_profile: 1,
  knowledge: 2,
  album_description: 1,
  website_design: 200,
  image_text: 7,
  monitor_training: 1,
}
type PaidAction = keyof typeof CREDIT_COSTS
export type CreditCosts = typeof CREDIT_COSTS

/** Who sets the prices of an account: its partner with a model of its own, else its agent. */
function priceOwners(store: Store, { id, role, agentId, partnerId }: Account) {
  const partner = role === 'partner' ? id : partnerId
  const hasOwnModel = store.accounts.get(partner ?? '')?.independentModel === true
  return [
    ...(partner && hasOwnModel ? [{ source: 'partner', ownerId: partner }] : []),
    { source: 'agent', ownerId: role === 'agent' ? id : (agentId ?? '') },
  ]
}

function pricesFor(store: Store, account: Account) {
  for (const { source, ownerId } of priceOwners(store, account)) {
    const costs = store.creditCosts.get(ownerId)
    if (costs) return { source, costs }
  }
  return { source: 'default', costs: CREDIT_COSTS }
}

/** What a paid action costs the account now. */
export function unitPrice(store: Store, account: Account, action: PaidAction): number {
  return pricesFor(store, account).costs[action]
}

/**
 * The same for a request. One that names another price was confirmed before the price changed: it
 * is refused with the action's own code, and the user decides again.
 */
export function confirmedPrice(
  store: Store,
  account: Account,
  action: PaidAction,
  expected: unknown,
  code = `${action.toUpperCase()}_PRICE_CHANGED`,
): number {
  const price = unitPrice(store, account, action)
  if (expected !== undefined && expected !== price) {
    throw new Refusal(409, `当前单价已变为 ${price} 算力，请核对后重新提交`, code)
  }
  return price
}

export function routes(store: Store) {
  const app = new Hono<ServiceEnv>()

  const canEdit = ({ role, independentModel }: Account) =>
    role === 'agent' || (role === 'partner' && independentModel === true)
  const reply = (account: Account) => ({
    ...pricesFor(store, account),
    editable: canEdit(account),
    consumerNotice: '',
  })

  app.get('/credits/costs', (c) => c.json(reply(caller(c))))

  app.put('/credits/costs', async (c) => {
    const account = caller(c, 'agent', 'partner')
    if (!canEdit(account)) throw new Refusal(403, '当前账号按上级价格扣费，不能修改')
    const sent = await readBody(c)
    const costs = { ...pricesFor(store, account).costs }
    for (const action of Object.keys(costs) as PaidAction[]) {
      const price = sent[action]
      if (!isWhole(price, 1, 100_000)) throw new Refusal(400, '单价须为 1 至 100000 的整数')
      costs[action] = price
    }
    store.creditCosts.set(account.id, costs)
    return c.json(reply(account))
  })

  return app
}
