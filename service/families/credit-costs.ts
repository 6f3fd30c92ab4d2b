import { Hono } from 'hono'
import type { ServiceEnv } from '../http.ts'
import { caller } from '../sessions.ts'
import type { Store } from '../store.ts'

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

export function routes(_store: Store) {
  const app = new Hono<ServiceEnv>()
  app.get('/credits/costs', (c) => {
    const { role, independentModel } = caller(c)
    return c.json({
      costs: CREDIT_COSTS,
      source: 'default',
      editable: role === 'agent' || (role === 'partner' && independentModel === true),
      consumerNotice: '',
    })
  })
  return app
}
