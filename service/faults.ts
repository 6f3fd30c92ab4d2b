/** One way in which a request can go wrong. */
export type Fault =
  /** Carried out at once, answered `ms` later. */
  | { kind: 'slow'; ms: number }
  /** Carried out at once, answered when the test lets it go. */
  | { kind: 'held'; until: Promise<unknown> }
  /** Never answered, and not carried out. */
  | { kind: 'silent' }
  /** Not carried out, but answered like this: a `body` is the page of some proxy on the way. */
  | { kind: 'refused'; status: number; error?: string; code?: string; body?: string }
  /** Carried out, but answered with this text in place of the reply. */
  | { kind: 'garbled'; text?: string }
  /** Not carried out, but answered with this body, whose length isn't declared. */
  | { kind: 'streamed'; body: ReadableStream<Uint8Array> }
  /** The connection breaks before the request arrives. */
  | { kind: 'request-lost' }
  /** The connection breaks once the request has been carried out. */
  | { kind: 'reply-lost' }

/** What `fetch` fails with when there is no reply. A server breaks the connection for it. */
export class ConnectionLost extends TypeError {
  override readonly name = 'ConnectionLost'
}

interface Plan {
  route: RegExp
  fault: Fault
  left: number
}

/**
 * Lets tests break the service on purpose. Nothing that arrives by HTTP can reach this.
 *
 *     service.faults.add('POST /api/platform-accounts/:key/bind', { kind: 'reply-lost' })
 */
export class Faults {
  private plans: Plan[] = []

  /** Breaks the next `times` requests to a route, in which `*` is anything. Later additions come first. */
  add(route: `${string} /${string}`, fault: Fault, times = 1): void {
    const pattern = route.replace(/[.]/gu, '\\.').replace(/:\w+/gu, '[^/]+').replace(/\*/gu, '.*')
    this.plans.unshift({ route: new RegExp(`^${pattern}$`, 'u'), fault, left: times })
  }

  clear(): void {
    this.plans = []
  }

  /** Answers a request, or breaks it as planned. */
  async answer(request: Request, answer: () => Promise<Response>): Promise<Response> {
    const fault = this.take(request)
    if (!fault) return answer()
    switch (fault.kind) {
      case 'slow': {
        const reply = await answer()
        await held(request, fault.ms)
        return reply
      }
      case 'held': {
        const reply = await answer()
        await fault.until
        return reply
      }
      case 'refused': {
        const { status, error = '服务暂时不可用，请稍后重试', code, body } = fault
        if (body === undefined) return Response.json({ error, code }, { status })
        return new Response(body, { status, headers: { 'content-type': 'text/html' } })
      }
      case 'garbled':
        await answer()
        return new Response(fault.text ?? '<html><body>Bad Gateway</body></html>')
      case 'streamed':
        return new Response(fault.body, { headers: { 'transfer-encoding': 'chunked' } })
      case 'silent':
        await held(request)
        break
      case 'reply-lost':
        await answer()
        break
      case 'request-lost':
        break
    }
    throw new ConnectionLost('Failed to fetch')
  }

  private take(request: Request): Fault | undefined {
    const call = `${request.method} ${new URL(request.url).pathname}`
    const plan = this.plans.find(({ route, left }) => left > 0 && route.test(call))
    if (plan) plan.left -= 1
    return plan?.fault
  }
}

/** A request that nobody holds is collected as garbage, and nobody hears any more that it was given up. */
const waiting = new Set<Request>()

/** Waits for the time to pass, or for ever, and fails as soon as the request is given up. */
async function held(request: Request, ms?: number): Promise<void> {
  const { signal } = request
  waiting.add(request)
  await new Promise<void>((resolve, reject) => {
    const timer = ms === undefined ? undefined : setTimeout(resolve, ms)
    const stop = () => {
      clearTimeout(timer)
      reject(signal.reason as Error)
    }
    if (signal.aborted) stop()
    else signal.addEventListener('abort', stop, { once: true })
  }).finally(() => waiting.delete(request))
}
