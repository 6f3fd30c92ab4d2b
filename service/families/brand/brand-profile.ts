import { isText } from '#bridge/shapes.ts'
import { Hono } from 'hono'
import { readBody, Refusal, type ServiceContext, type ServiceEnv } from '../../http.ts'
import { caller } from '../../sessions.ts'
import type { Store } from '../../store.ts'
import { sha256Hex } from '../../support/bytes.ts'
import { workspaceOf } from '../accounts/accounts.ts'

/** The members of a profile, each with its greatest length. */
const LIMITS = {
  brandName: 200,
  companyName: 200,
  industry: 200,
  description: 4000,
  contactPhone: 100,
  contactWebsite: 2048,
  contactWechat: 200,
  contactAddress: 500,
  logoUrl: 200,
  wechatQrCodeUrl: 200,
  targetCustomers: 2000,
  competitors: 2000,
}

export type BrandProfile = Partial<Record<keyof typeof LIMITS, string>>

const EXTENSIONS = new Map([
  ['image/png', 'png'],
  ['image/jpeg', 'jpg'],
  ['image/gif', 'gif'],
  ['image/webp', 'webp'],
])
const IMAGE_MAX_BYTES = 5 * 1024 * 1024

export function routes(store: Store) {
  const app = new Hono<ServiceEnv>()

  const reply = (userId: string) => {
    const profile = store.brandProfiles.get(userId)
    const empty = Object.fromEntries(Object.keys(LIMITS).map((key) => [key, '']))
    return { id: profile ? `brand-${userId}` : '', userId, ...empty, ...profile }
  }

  const keepImage = async (c: ServiceContext) => {
    // Agents upload the logo of their console here too.
    caller(c, 'user', 'agent')
    const { file } = await c.req.parseBody()
    if (!(file instanceof File) || !EXTENSIONS.has(file.type)) {
      throw new Refusal(415, '仅支持 PNG、JPG、GIF 或 WebP 图片')
    }
    if (file.size > IMAGE_MAX_BYTES) throw new Refusal(413, '图片不能超过 5 MiB')
    const bytes = new Uint8Array(await file.arrayBuffer())
    const name = `${await sha256Hex(bytes)}.${EXTENSIONS.get(file.type)}`
    store.uploads.set(name, { type: file.type, bytes })
    return `/uploads/${name}`
  }

  app.get('/settings/brand', (c) => c.json(reply(workspaceOf(caller(c)))))

  app.put('/settings/brand', async (c) => {
    const { id } = caller(c, 'user')
    const changes = await readBody(c)
    const profile = { ...store.brandProfiles.get(id) }
    for (const key of Object.keys(LIMITS) as (keyof BrandProfile)[]) {
      const value = changes[key]
      if (value === undefined) continue
      if (!isText(value, 0, LIMITS[key])) throw new Refusal(400, '品牌资料过长或格式无效')
      profile[key] = value.trim()
    }
    store.brandProfiles.set(id, profile)
    const { contactPhone = '', contactWechat = '', contactWebsite = '' } = profile
    store.brandFacts.set(id, {
      phone: contactPhone,
      wechat: contactWechat,
      website: contactWebsite,
    })
    return c.json({ ...reply(id), websiteSynced: false })
  })

  app.post('/settings/brand-logo', async (c) => c.json({ logoUrl: await keepImage(c) }))
  app.post('/settings/brand-wechat-qr', async (c) =>
    c.json({ wechatQrCodeUrl: await keepImage(c) }),
  )

  return app
}
