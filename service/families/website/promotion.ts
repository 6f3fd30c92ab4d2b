import { isRecord, isText } from '#bridge/shapes.ts'
import { Hono } from 'hono'
import {
  assertCurrent,
  isList,
  readBody,
  Refusal,
  type ServiceContext,
  type ServiceEnv,
} from '../../http.ts'
import type { Store } from '../../store.ts'
import {
  basisOf,
  ownDomain,
  promotionOf,
  publicUrls,
  type Promotion,
  type PromotionAction,
  type PromotionSettings,
} from './promotion-records.ts'
import { ownWebsite, type Website } from './website-records.ts'

const ACTION_PATHS = {
  check: 'check',
  readability: 'readability',
  'push-baidu': 'baidu',
  'push-indexnow': 'indexnow',
} as const

const GUIDES = [
  {
    key: 'baidu',
    name: '百度搜索资源平台',
    target: '站点验证与主动推送',
    url: 'https://ziyuan.baidu.com/',
    steps: [
      '添加站点并选择验证方式',
      '把验证文件或 Meta 标签填到上方并保存',
      '复制推送 Token，提交 Sitemap',
    ],
  },
  {
    key: 'bing',
    name: 'Bing 站长工具',
    target: 'Sitemap 与 IndexNow',
    url: 'https://www.bing.com/webmasters',
    steps: ['添加站点并完成验证', '提交 Sitemap 地址', '生成 IndexNow Key 并填到上方'],
  },
]

export function routes(store: Store) {
  const app = new Hono<ServiceEnv>()

  const open = (c: ServiceContext) => {
    const website = ownWebsite(c, store)
    return [website, promotionOf(store, website)] as const
  }

  app.get('/website/promotion/status', (c) => c.json(status(...open(c))))

  app.get('/website/promotion/requests/:id', (c) => {
    const [website, promotion] = open(c)
    const id = c.req.param('id')
    const action = promotion.actions.find(({ requestId }) => requestId === id)
    return c.json({ found: promotion.saves.has(id), result: receipt(website, promotion, action) })
  })

  app.put('/website/promotion/settings', async (c) => {
    const [website, promotion] = open(c)
    const sent = await readBody(c)
    assertOwnDomain(website)
    assertCurrent(sent.expectedVersion, String(promotion.version))
    promotion.settings = readSettings(sent, promotion.settings.baiduToken)
    promotion.version += 1
    promotion.saves.add(c.req.header('idempotency-key') ?? '')
    return c.json(status(website, promotion))
  })

  app.post('/website/promotion/generate', (c) => {
    const [website, promotion] = open(c)
    assertOwnDomain(website)
    return c.json(status(website, promotion))
  })

  for (const [path, kind] of Object.entries(ACTION_PATHS)) {
    app.post(`/website/promotion/${path}`, async (c) => {
      const [website, promotion] = open(c)
      const { expectedVersion, scope } = await readBody(c)
      const { baiduToken, indexNowKey } = promotion.settings
      if (kind !== 'readability') assertOwnDomain(website)
      assertCurrent(expectedVersion, String(promotion.version))
      if (kind === 'baidu' && !baiduToken) throw new Refusal(400, '请先保存百度主动推送 Token')
      if (kind === 'indexnow' && !indexNowKey) throw new Refusal(400, '请先保存 IndexNow Key')
      const action = {
        requestId: c.req.header('idempotency-key') ?? crypto.randomUUID(),
        kind,
        pushAll: scope === 'all',
        createdAt: store.now().toISOString(),
        basis: basisOf(website, promotion),
      }
      promotion.actions.push(action)
      return c.json(receipt(website, promotion, action), 202)
    })
  }

  return app
}

function status(website: Website, promotion: Promotion) {
  const { baiduToken, ...settings } = promotion.settings
  const domain = ownDomain(website)
  const address = (path: string) => domain && `https://${domain}/${path}`
  const urls = publicUrls(website)
  const pushedCount = urls.filter((url) => promotion.pushed.has(url)).length
  const last = (kind: PromotionAction['kind']) =>
    receipt(
      website,
      promotion,
      promotion.actions.findLast((action) => action.kind === kind),
    )
  return {
    ...settings,
    version: String(promotion.version),
    domain,
    domainRequired: domain === '',
    siteUrl: address(''),
    sitemapUrl: address('sitemap.xml'),
    robotsUrl: address('robots.txt'),
    urlCount: urls.length,
    baiduPushedCount: pushedCount,
    baiduNewUrlCount: urls.length - pushedCount,
    hasBaiduToken: baiduToken !== '',
    lastCheck: last('check'),
    lastBaiduPush: last('baidu'),
    lastIndexNowPush: last('indexnow'),
    lastReadability: last('readability'),
    guides: GUIDES,
  }
}

function receipt(website: Website, promotion: Promotion, action: PromotionAction | undefined) {
  if (!action) return undefined
  const { kind, createdAt, basis, outcome } = action
  const state = outcome ?? { status: 'running', message: '正在处理，请稍候' }
  return { kind, createdAt, stale: basis !== basisOf(website, promotion), ...state }
}

function assertOwnDomain(website: Website): void {
  if (!ownDomain(website)) throw new Refusal(409, '请先绑定自有域名')
}

function readSettings(sent: Record<string, unknown>, savedToken: string): PromotionSettings {
  const text = (value: unknown, label: string, shape = /^.{0,2000}$/su) => {
    if (!isText(value, 0, 2000) || !shape.test(value.trim()))
      throw new Refusal(400, `${label}格式无效`)
    return value.trim()
  }
  const rows = <T>(value: unknown, isRow: (row: unknown) => row is T) => {
    if (!isList(value, isRow, 0, 20)) throw new Refusal(400, '每类验证配置最多 20 条')
    return value
  }
  return {
    baiduSite: text(sent.baiduSite, '百度站点域名'),
    baiduToken: text(sent.baiduToken, '百度推送 Token ') || savedToken,
    indexNowKey: text(sent.indexNowKey, 'IndexNow Key ', /^(?:[a-z\d-]{8,128})?$/iu),
    verificationFiles: rows(sent.verificationFiles, isRecord).map((file) => ({
      fileName: text(file.fileName, '验证文件名', /^[\w-]+\.(?:html|txt|xml)$/u),
      content: text(file.content, '验证文件内容'),
    })),
    verificationMetaTags: rows(sent.verificationMetaTags, (tag) => typeof tag === 'string').map(
      (tag) => text(tag, 'Meta 验证标签', /^<meta\s[^<>]+>$/iu),
    ),
    dnsTxtRecords: rows(sent.dnsTxtRecords, isRecord).map((record) => ({
      host: text(record.host, 'TXT 主机记录', /^\S+$/u),
      value: text(record.value, 'TXT 记录值', /^.+$/u),
      note: text(record.note, 'TXT 备注'),
    })),
  }
}
