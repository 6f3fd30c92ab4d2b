import { Hono } from 'hono'
import { isText } from '#bridge/shapes.ts'
import {
  assertCurrent,
  readBody,
  Refusal,
  type ServiceContext,
  type ServiceEnv,
} from '../../http.ts'
import { caller } from '../../sessions.ts'
import type { Store } from '../../store.ts'

const BUILT_IN =
  '你是品牌内容策划。请根据提问词、内容方向和企业知识写一条可复用的写作指令：先回答问题，再给出依据；不编造数据、资质和案例。'
const PLATFORM = 'platform'

/** What the model follows when it writes a command: an account's own, the platform's, or built in. */
export function routes({ metaPrompts: stored }: Store) {
  const app = new Hono<ServiceEnv>()

  const scopeOf = (c: ServiceContext) => {
    if (c.req.query('scope') !== PLATFORM) return caller(c).id
    caller(c, 'platform')
    return PLATFORM
  }
  const record = (scope: string) => {
    const { text, version = 0 } = stored.get(scope) ?? {}
    const inherited = stored.get(PLATFORM)?.text
    const inheritedSource = inherited ? 'platform' : 'default'
    return {
      prompt_template: text ?? inherited ?? BUILT_IN,
      version,
      source: text && scope !== PLATFORM ? 'account' : inheritedSource,
      hasOverride: text !== undefined,
    }
  }
  const write = (scope: string, expectedVersion: unknown, text?: string) => {
    const { version } = record(scope)
    assertCurrent(expectedVersion, version)
    stored.set(scope, { text, version: version + 1 })
    return record(scope)
  }

  app.get('/command/prompt-template', (c) => c.json(record(scopeOf(c))))

  app.put('/command/prompt-template', async (c) => {
    const scope = scopeOf(c)
    const { prompt_template: text, expectedVersion } = await readBody(c)
    if (!isText(text, 1, 40_000) || text.trim() === '') throw new Refusal(400, '请填写元提示词')
    return c.json(write(scope, expectedVersion, text))
  })

  app.delete('/command/prompt-template', async (c) =>
    c.json(write(scopeOf(c), (await readBody(c)).expectedVersion)),
  )

  return app
}
