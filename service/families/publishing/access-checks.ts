import { isUuid } from '#bridge/identifiers.ts'
import type { PlatformKey } from '#bridge/platforms.ts'
import { Hono } from 'hono'
import { readBody, Refusal, type ServiceEnv } from '../../http.ts'
import type { Store } from '../../store.ts'
import { assertState, namedTask } from './publish-tasks.ts'

const CHECK_MS = 4_000
const TIMEOUT_MS = 30_000

/** How a post's address answered a request without a browser and without a login. */
export interface AccessCheck {
  id: string
  requestId: string
  taskId: string
  startedAt: string
  finishedAt: string
  finding: Finding
}

interface Finding {
  signal: string
  httpStatus: number | null
  platformErrorCode: string
}

/** What the platforms tell such visitors. None shows them the post. */
const FINDINGS: Partial<Record<PlatformKey, Finding>> = {
  zhihu: { signal: 'browser-verification', httpStatus: 403, platformErrorCode: '' },
  toutiao: { signal: 'browser-verification', httpStatus: 200, platformErrorCode: '' },
  xiaohongshu: {
    signal: 'platform-access-unavailable',
    httpStatus: 200,
    platformErrorCode: '300031',
  },
}
const NOTHING_YET: Finding = { signal: 'check-incomplete', httpStatus: null, platformErrorCode: '' }
const UNSUPPORTED: Finding = { signal: 'unsupported', httpStatus: null, platformErrorCode: '' }

export function routes(store: Store) {
  const app = new Hono<ServiceEnv>()
  const address = '/publishing/tasks/:taskId/access-check'
  const after = (ms: number, time = store.now().toISOString()) =>
    new Date(Date.parse(time) + ms).toISOString()
  const isRunning = ({ finishedAt }: Pick<AccessCheck, 'finishedAt'>) =>
    Date.parse(finishedAt) > store.now().getTime()

  const row = ({ finding, ...check }: AccessCheck) => ({
    ...check,
    expiresAt: after(TIMEOUT_MS, check.startedAt),
    state: 'completed',
    ...finding,
    ...(isRunning(check) && { ...NOTHING_YET, finishedAt: '', state: 'pending' }),
    environment: 'server-anonymous-http',
    publicAccessVerified: false,
  })

  app.get(address, (c) => {
    const check = store.accessChecks.get(namedTask(c, store).id)
    return c.json({ check: check ? row(check) : null })
  })

  app.post(address, async (c) => {
    const task = namedTask(c, store)
    const { requestId } = await readBody(c)
    if (!isUuid(requestId)) throw new Refusal(400, '检查请求标识无效')
    assertState(task.publishedUrl !== '')
    const earlier = store.accessChecks.get(task.id)
    if (earlier && isRunning(earlier)) throw new Refusal(409, '这个链接正在检查，请稍候')
    const check = {
      id: crypto.randomUUID(),
      requestId,
      taskId: task.id,
      startedAt: after(0),
      finishedAt: after(CHECK_MS),
      finding: FINDINGS[task.platformKey] ?? UNSUPPORTED,
    }
    store.accessChecks.set(task.id, check)
    return c.json({ check: row(check) }, 201)
  })

  return app
}
