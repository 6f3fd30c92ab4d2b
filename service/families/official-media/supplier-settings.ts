/*
 * Lets the platform read and change the supplier's connection settings and ask for the balance
 * there. Each handler checks the caller's role first, and replies never contain the stored key.
 */
import { isText } from '#bridge/shapes.ts'
import { Hono } from 'hono'
import { assertCurrent, readBody, Refusal, type ServiceEnv } from '../../http.ts'
import { caller } from '../../sessions.ts'
import type { Store } from '../../store.ts'

export function routes(store: Store) {
  const app = new Hono<ServiceEnv>().basePath('/settings/official-media-api')
  const { officialMedia } = store
  const { settings } = officialMedia

  // The mask must follow the spread to replace the real key. An empty key stays empty, which shows
  // that none is set.
  const reply = () => ({
    ...settings,
    secretKey: settings.secretKey && '********',
    configured: officialMedia.isSupplierReady,
    adapterReady: true,
    connectionReady: officialMedia.isSupplierReady,
    mode: 'manual',
  })

  app.get('/', (c) => {
    caller(c, 'platform')
    return c.json(reply())
  })

  app.put('/', async (c) => {
    caller(c, 'platform')
    const body = await readBody(c)
    // Leaving out `secretKey` keeps the stored one, and `clearSecretKey` wins over both.
    const { secretId, secretKey = settings.secretKey, apiBaseUrl, enabled } = body
    assertCurrent(body.expectedVersion, settings.version)
    if (!isText(secretId, 0, 200) || !isText(secretKey, 0, 4096) || !isText(apiBaseUrl, 0, 2048)) {
      throw new Refusal(400, '供应商配置无效')
    }
    // Changed in place, because the quote routes and `isSupplierReady` read this same object.
    Object.assign(settings, {
      secretId,
      secretKey: body.clearSecretKey === true ? '' : secretKey,
      apiBaseUrl,
      enabled: enabled === true,
      version: settings.version + 1,
      updatedAt: store.now().toISOString(),
    })
    return c.json(reply())
  })

  app.get('/balance', (c) => {
    caller(c, 'platform')
    officialMedia.assertSupplierReady()
    return c.json({ balance: officialMedia.supplier.balance })
  })

  return app
}
