import { isRecord } from '#bridge/shapes.ts'
import type { MiddlewareHandler } from 'hono'
import { sha256Hex } from './support/bytes.ts'
import { readBody, Refusal, type ServiceContext, type ServiceEnv } from './http.ts'

interface Attempt {
  digest: string
  /** Nothing when the request was refused: then it changed nothing and may be sent again. */
  reply: Promise<Response | undefined>
}

/** A claim that is sent again is answered by how its lease stands by then. */
const TASK_CLAIM = /^\/api\/desktop\/publish-queue\/[^/]+\/(?:retry-and-)?claim$/u
const JOB_CLAIM = /^\/api\/desktop\/monitor-tasks\/[^/]+\/(?:selected-)?runs$/u

/** So is the save of a hand-written article by whether that article is still there. */
const MANUAL_SAVE = '/api/generation/manual'
/** The same questions in another order are the same request. */
const MONITOR_ORDER = /^\/api\/monitor\/[^/]+\/execute$/u

/**
 * Writes that carry a request id happen once. The same request again, also while the first one
 * still runs, gets the first reply; another request under the same id is refused.
 */
export function idempotency(): MiddlewareHandler<ServiceEnv> {
  const attempts = new Map<string, Attempt>()

  return async (c, next) => {
    const isExempt =
      c.req.method === 'GET' ||
      [TASK_CLAIM, JOB_CLAIM].some((claim) => claim.test(c.req.path)) ||
      c.req.path === MANUAL_SAVE
    const id = isExempt ? undefined : await requestId(c)
    if (id === undefined) return next()
    const scope = JSON.stringify([c.get('account')?.id, c.req.method, c.req.path, id])
    const digest = await bodyDigest(c)

    for (let earlier = attempts.get(scope); earlier; earlier = attempts.get(scope)) {
      if (earlier.digest !== digest) {
        throw new Refusal(409, '同一请求标识已用于其他操作', 'IDEMPOTENCY_CONFLICT')
      }
      const reply = await earlier.reply
      if (reply) return repeat(reply)
    }

    const reply = next().then(() => {
      if (c.res.ok) return c.res.clone()
      attempts.delete(scope)
      return undefined
    })
    attempts.set(scope, { digest, reply })
    await reply
    return undefined
  }
}

/** Replies about work that must not happen twice tell whether it was done just now. */
async function repeat(reply: Response): Promise<Response> {
  const text = await reply.clone().text()
  return new Response(text.replace('"replayed":false', '"replayed":true'), reply)
}

/** The `Idempotency-Key`, or the id that some requests carry in their body. */
async function requestId(c: ServiceContext): Promise<string | undefined> {
  const header = c.req.header('idempotency-key')
  if (header) return header
  if (!c.req.header('content-type')?.startsWith('application/json')) return undefined
  const body: unknown = await c.req.json().catch(() => undefined)
  const id = isRecord(body) ? (body.requestId ?? body.clientEventId) : undefined
  return typeof id === 'string' && id !== '' ? id : undefined
}

async function bodyDigest(c: ServiceContext): Promise<string> {
  if (MONITOR_ORDER.test(c.req.path)) {
    const { questionIds, engines } = await readBody(c)
    const questions = Array.isArray(questionIds) ? questionIds.map(String).toSorted() : questionIds
    return sha256Hex(JSON.stringify([questions, engines]))
  }
  if (!c.req.header('content-type')?.startsWith('multipart/form-data')) {
    // A request that is sent again names today's price, and is still the same request.
    return sha256Hex((await c.req.text()).replace(/"expectedUnitCost":\d+/u, ''))
  }
  // The text of a form differs each time it is sent, by its boundary.
  const parts = Array.from(await c.req.formData(), async ([name, value]) =>
    typeof value === 'string'
      ? [name, value]
      : [name, value.name, await sha256Hex(new Uint8Array(await value.arrayBuffer()))],
  )
  return sha256Hex(JSON.stringify(await Promise.all(parts)))
}
