import { boundedCount, RequestLog } from './request-log.ts'
import type { TransportAttempt } from './transport-stage.ts'
import { classifyRequest, type UploadFacts } from './upload-requests.ts'

const MAX_ATTEMPTS = 4
const FILE_ERRORS = ['ERR_UPLOAD_FILE_CHANGED', 'ERR_FILE_NOT_FOUND']

interface Attempt {
  ordinal: number
  log: RequestLog<UploadFacts>
  unmatchedPutRequests: number
  unmatchedRedirects: number
}

/** The upload requests of the last few images. */
export class UploadTraffic {
  private readonly now: () => number
  private readonly attempts: Attempt[] = []
  private begun = 0

  constructor(now: () => number) {
    this.now = now
  }

  beginAttempt(): void {
    this.begun += 1
    this.attempts.push({
      ordinal: boundedCount(this.begun),
      log: new RequestLog(this.now, FILE_ERRORS),
      unmatchedPutRequests: 0,
      unmatchedRedirects: 0,
    })
    if (this.attempts.length > MAX_ATTEMPTS) this.attempts.shift()
  }

  /** True when the event was one of an upload. */
  observe(requestId: string, method: string, event: Record<string, unknown>): boolean {
    const tracking = this.attempts.find(({ log }) => log.tracks(requestId))
    tracking?.log.follow(requestId, method, event)
    const isNew = method === 'Network.requestWillBeSent' && !tracking?.log.tracks(requestId)
    // A chain of redirects stays with the image under which it began.
    const owner = tracking ?? this.attempts.at(-1)
    if (!isNew || !owner) return tracking !== undefined

    const facts = classifyRequest(event)
    if (facts) owner.log.start(requestId, facts)
    else if (tracking) owner.unmatchedRedirects += 1
    if (facts?.phase === 'unclassified-put') owner.unmatchedPutRequests += 1
    return facts !== undefined
  }

  snapshot(): { droppedAttempts: number; attempts: TransportAttempt[] } {
    const attempts = this.attempts.map(({ ordinal, log, ...unmatched }) => ({
      ordinal,
      elapsedMs: log.elapsedMs,
      droppedRequests: log.droppedRequests,
      unmatchedPutRequests: boundedCount(unmatched.unmatchedPutRequests),
      unmatchedRedirects: boundedCount(unmatched.unmatchedRedirects),
      requests: log.snapshot(),
    }))
    return { droppedAttempts: boundedCount(this.begun - attempts.length), attempts }
  }

  stop(): void {
    for (const { log } of this.attempts) log.stop()
  }
}
