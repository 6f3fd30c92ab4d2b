import { isText } from '#bridge/shapes.ts'
import { Hono } from 'hono'
import {
  assertCurrent,
  isList,
  isName,
  readBody,
  Refusal,
  type ServiceContext,
  type ServiceEnv,
} from '../../http.ts'
import { caller, ownRow } from '../../sessions.ts'
import type { Store } from '../../store.ts'
import { imageTextTitle, namedImageTextWork } from '../content/image-text.ts'

/** The application on Douyin's open platform with which works are shared. */
export interface DouyinApp {
  enabled: boolean
  clientKey: string
  clientSecret: string
  apiBaseUrl: string
  version: number
  updatedAt: string | null
}

/** A work on its way to Douyin: the user scans its code and publishes on the phone. */
export interface DouyinShare {
  id: string
  ownerId: string
  workId: string
  requestId: string
  title: string
  hashtags: string[]
  imageIds: string[]
  status: 'pending' | 'published' | 'cancelled'
  /** Who says that the work is out. */
  verification: '' | 'webhook' | 'user-confirmed'
  createdAt: string
  expiresAt: string
  publishedAt: string | null
  updatedAt: string
}

const LIFETIME_MS = 30 * 60 * 1000

export function routes(store: Store) {
  const app = new Hono<ServiceEnv>()

  const isConfigured = () => store.douyinApp.clientKey !== '' && store.douyinApp.clientSecret !== ''
  const settings = (c: ServiceContext) => {
    const { clientSecret, ...shown } = store.douyinApp
    const { origin } = new URL(c.req.url)
    return {
      ...shown,
      configured: isConfigured(),
      hasSecret: clientSecret !== '',
      secretMasked: clientSecret && `${'*'.repeat(8)}${clientSecret.slice(-4)}`,
      publicBaseUrl: origin,
      webhookUrl: `${origin}/api/webhooks/douyin`,
    }
  }

  app.get('/settings/douyin-share', (c) => {
    caller(c, 'platform')
    return c.json(settings(c))
  })

  app.put('/settings/douyin-share', async (c) => {
    caller(c, 'platform')
    const old = store.douyinApp
    const body = await readBody(c)
    const { enabled = old.enabled, clientKey = old.clientKey, apiBaseUrl = old.apiBaseUrl } = body
    const secret = body.clearSecret === true ? '' : (body.clientSecret ?? old.clientSecret)
    if (
      typeof enabled !== 'boolean' ||
      !isText(clientKey, 0, 128) ||
      !isText(secret, 0, 4096) ||
      !isText(apiBaseUrl, 1, 2048) ||
      !apiBaseUrl.startsWith('https://')
    ) {
      throw new Refusal(400, '抖音开放平台配置无效')
    }
    assertCurrent(body.version ?? old.version, old.version)
    if (enabled && (!clientKey || !secret)) {
      throw new Refusal(409, '请先填写 Client Key 和 Client Secret，再开启功能')
    }
    store.douyinApp = {
      enabled,
      clientKey,
      clientSecret: secret,
      apiBaseUrl,
      version: old.version + 1,
      updatedAt: store.now().toISOString(),
    }
    return c.json(settings(c))
  })

  app.post('/settings/douyin-share/probe', (c) => {
    caller(c, 'platform')
    if (!isConfigured()) throw new Refusal(409, '请先保存 Client Key 和 Client Secret')
    return c.json({
      ok: true,
      checkedAt: store.now().toISOString(),
      apiBaseUrl: store.douyinApp.apiBaseUrl,
      ticketExpiresIn: 7200,
      capabilityStatus: 'ready',
      capabilityMessage: '图文分享能力已开通',
    })
  })

  const row = ({ ownerId: _owner, ...share }: DouyinShare) => {
    const hasExpired = store.now().getTime() >= Date.parse(share.expiresAt)
    return {
      ...share,
      status: share.status === 'pending' && hasExpired ? 'expired' : share.status,
      schemaUrl: `https://open.douyin.example/share/${share.id}`,
      douyinShareId: share.id,
      douyinItemId: '',
      douyinOpenId: '',
    }
  }
  const unavailableReason = () => {
    if (!isConfigured()) return '抖音开放平台尚未配置完成'
    return store.douyinApp.enabled ? '' : '平台尚未开启抖音扫码发布'
  }

  app.get('/image-text/works/:id/douyin-shares', (c) => {
    const work = namedImageTextWork(c, store)
    const shares = [...store.douyinShares.values()].filter(
      ({ workId }) => workId === work.requestId,
    )
    return c.json({
      available: unavailableReason() === '',
      unavailableReason: unavailableReason(),
      suggestedTitle: imageTextTitle(work),
      shares: shares.toReversed().map(row),
    })
  })

  app.post('/image-text/works/:id/douyin-shares', async (c) => {
    const { requestId: workId, ownerId, results } = namedImageTextWork(c, store)
    const { title, hashtags, imageIds, requestId } = await readBody(c)
    if (unavailableReason()) throw new Refusal(409, unavailableReason())
    if (!isText(title, 1, 1000) || !isText(requestId, 8, 128)) {
      throw new Refusal(400, '请填写发布标题/正文')
    }
    if (!isList(hashtags, isName, 0, 5) || !isList(imageIds, isName, 1, 30)) {
      throw new Refusal(400, '话题或图片数量无效')
    }
    if (!imageIds.every((id) => results.includes(id))) {
      throw new Refusal(400, '所选图片不属于此作品')
    }
    const createdAt = store.now().toISOString()
    const share: DouyinShare = {
      id: crypto.randomUUID(),
      ownerId,
      workId,
      requestId,
      title,
      hashtags,
      imageIds,
      status: 'pending',
      verification: '',
      createdAt,
      expiresAt: new Date(store.now().getTime() + LIFETIME_MS).toISOString(),
      publishedAt: null,
      updatedAt: createdAt,
    }
    store.douyinShares.set(share.id, share)
    return c.json(row(share), 201)
  })

  const named = (c: ServiceContext) => ownRow(c, store.douyinShares)
  const settle = (c: ServiceContext, changes: Partial<DouyinShare>) => {
    const share = named(c)
    if (share.status !== 'pending') throw new Refusal(409, '该扫码发布任务已结束')
    return c.json(row(Object.assign(share, changes, { updatedAt: store.now().toISOString() })))
  }

  app.get('/douyin-shares/:id', (c) => c.json(row(named(c))))
  app.post('/douyin-shares/:id/confirm-manual', (c) =>
    settle(c, {
      status: 'published',
      verification: 'user-confirmed',
      publishedAt: store.now().toISOString(),
    }),
  )
  app.post('/douyin-shares/:id/cancel', (c) => settle(c, { status: 'cancelled' }))

  return app
}
