import { isText } from '#bridge/shapes.ts'
import { Hono } from 'hono'
import type { Account } from './accounts.ts'
import { readBody, Refusal, type ServiceEnv } from '../../http.ts'
import { caller } from '../../sessions.ts'
import type { Store } from '../../store.ts'

/** How an agent's console presents itself, to the agent and everybody below it. */
export interface PlatformBrand {
  title: string
  logoUrl: string
  name: string
  brandMark: string
  /** Who opens the console at this host sees the brand before signing in. */
  loginDomain: string
  version: number
  updatedAt: string
}

const DEFAULT_BRAND = {
  title: 'VYR 内容优化管理平台',
  logoUrl: '/platform-logo.jpg',
  name: 'VYR系统',
  brandMark: 'VYR',
  loginDomain: '',
  version: 0,
  updatedAt: '',
}

export function setLoginDomain(store: Store, agentId: string, loginDomain: string): void {
  const brand = store.platformBrands.get(agentId) ?? DEFAULT_BRAND
  store.platformBrands.set(agentId, { ...brand, loginDomain, version: brand.version + 1 })
}

export function routes(store: Store) {
  const app = new Hono<ServiceEnv>()

  app.get('/settings/platform-brand', (c) => {
    const account = c.get('account')
    const host = new URL(c.req.url).hostname
    return c.json(reply(account ? brandOf(store, account) : brandAt(store, host)))
  })

  app.put('/settings/platform-brand', async (c) => {
    const agent = caller(c, 'agent')
    const { title, logoUrl, name, brandMark } = await readBody(c)
    if (!isText(title, 0, 100) || !isText(name, 1, 60) || !isText(brandMark, 1, 20)) {
      throw new Refusal(400, '请填写平台名称和品牌标识')
    }
    if (typeof logoUrl !== 'string' || !/^(?:\/uploads\/[\w.-]+)?$/u.test(logoUrl)) {
      throw new Refusal(400, '平台 Logo 地址无效')
    }
    const { version, loginDomain } = store.platformBrands.get(agent.id) ?? DEFAULT_BRAND
    const updatedAt = store.now().toISOString()
    const brand = { title, logoUrl, name, brandMark, loginDomain, version: version + 1, updatedAt }
    store.platformBrands.set(agent.id, brand)
    return c.json(reply(brand))
  })

  return app
}

function brandOf(store: Store, account: Account): PlatformBrand | undefined {
  return store.platformBrands.get(account.role === 'agent' ? account.id : (account.agentId ?? ''))
}

function brandAt(store: Store, host: string): PlatformBrand | undefined {
  return [...store.platformBrands.values()].find(({ loginDomain }) => loginDomain === host)
}

function reply(brand: PlatformBrand | undefined) {
  const { version, ...shown } = brand ?? DEFAULT_BRAND
  return {
    ...shown,
    dnsTarget: 'login.vyr.example',
    source: brand ? 'agent' : 'default',
    version: String(version),
  }
}
