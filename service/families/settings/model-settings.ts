/*
 * Shows and replaces the language model settings of the channel that channelOf picks, which for an
 * inheriting partner is its agent's. Both routes end in one reply built from the store, with the
 * API key cut to its last four characters.
 */
import { isText } from '#bridge/shapes.ts'
import { Hono } from 'hono'
import { readBody, Refusal, type ServiceContext, type ServiceEnv } from '../../http.ts'
import type { Store } from '../../store.ts'
import { channelOf } from './channel.ts'

/** The language model with which a channel's content is written. */
export interface ModelSettings {
  apiKey: string
  model: string
  apiUrl: string
}

export function routes(store: Store) {
  const app = new Hono<ServiceEnv>()

  const reply = (c: ServiceContext) => {
    const { ownerId, writable } = channelOf(c)
    const settings = store.modelSettings.get(ownerId)
    return c.json({
      apiKey: settings ? `****${settings.apiKey.slice(-4)}` : '',
      model: settings?.model ?? '',
      apiUrl: settings?.apiUrl ?? '',
      configured: settings !== undefined,
      writable,
    })
  }

  app.get('/settings/llm', reply)

  app.put('/settings/llm', async (c) => {
    const { ownerId } = channelOf(c, 'write')
    // A body without apiKey keeps the stored one, so the model or address can change alone. On a
    // first save there is none to fall back on, and the check below refuses.
    const { model, apiUrl, apiKey = store.modelSettings.get(ownerId)?.apiKey } = await readBody(c)
    if (!isText(apiKey, 8, 500)) throw new Refusal(400, '请填写有效的 API Key')
    if (!isText(model, 1, 100) || !isText(apiUrl, 1, 500) || !apiUrl.startsWith('https://')) {
      throw new Refusal(400, '请填写模型和以 https:// 开头的 API 地址')
    }
    store.modelSettings.set(ownerId, { apiKey, model, apiUrl })
    return reply(c)
  })

  return app
}
