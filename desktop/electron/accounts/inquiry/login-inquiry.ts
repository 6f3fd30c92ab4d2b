import { sha256 } from '../../core/digest.ts'
import type { BrowserCookie } from '../outside-windows/browser-cookie.ts'

const FRESH_MS = 5000

export interface LoginInquiryOptions<Answer> {
  now: () => number
  /** What to say while the platform is being asked; `last` is what it said of the same cookies before. */
  whileAsking: (last: Answer | undefined) => Answer
}

export interface PlatformAnswer<Answer> {
  answer: Answer
  /** Whether the answer may be given again; otherwise the next question goes out at once. */
  lasting: boolean
}

/**
 * Asks a platform about a login as often as anybody likes to know: one request at a time, and for
 * unchanged cookies at most one in five seconds.
 */
export class LoginInquiry<Answer> {
  private readonly options: LoginInquiryOptions<Answer>
  private last: { fingerprint: string; atMs: number; answer: Answer } | undefined
  private asking: AbortController | undefined

  constructor(options: LoginInquiryOptions<Answer>) {
    this.options = options
  }

  async ask(
    cookies: readonly BrowserCookie[],
    request: (signal: AbortSignal) => Promise<PlatformAnswer<Answer>>,
  ): Promise<Answer> {
    const { now, whileAsking } = this.options
    const fingerprint = cookieFingerprint(cookies)
    const last = this.last?.fingerprint === fingerprint ? this.last : undefined
    if (last && now() - last.atMs < FRESH_MS) return last.answer
    if (this.asking) return whileAsking(last?.answer)

    const asking = new AbortController()
    this.asking = asking
    const { answer, lasting } = await request(asking.signal).finally(() => {
      if (this.asking === asking) this.asking = undefined
    })
    if (lasting && !asking.signal.aborted) this.last = { fingerprint, atMs: now(), answer }
    return answer
  }

  /** Ends a request that is on its way; its answer is forgotten with all others. */
  dispose(): void {
    this.asking?.abort()
    this.asking = undefined
    this.last = undefined
  }
}

/** Tells two states of a login apart, whatever order the browser lists its cookies in. */
export function cookieFingerprint(cookies: readonly BrowserCookie[]): string {
  const entries = cookies.map(({ name, domain, path, value }) =>
    JSON.stringify([name, domain, path, value]),
  )
  return sha256(entries.toSorted().join())
}
