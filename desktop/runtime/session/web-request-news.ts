import type { Protocol } from 'devtools-protocol'
import type { ProtocolSession } from '../chromium/browser.ts'
import { toHost } from './scheme.ts'
import { describeReply, describeRequest, forgetRequest } from './web-request-details.ts'
import type { RequestDetails, WebRequestStandIn } from './web-request.ts'

type Answer = Pick<
  Protocol.Network.Response,
  'status' | 'statusText' | 'headers' | 'fromDiskCache' | 'remoteIPAddress'
>

interface RunningRequest {
  details: RequestDetails
  answer?: ReturnType<typeof describeAnswer>
}

/** Tells the `webRequest` listeners of a session how its pages' requests went. */
export class RequestNews {
  private readonly webRequest: WebRequestStandIn
  // A frame's document can begin in one process and end in another, so all pages share these.
  private readonly running = new Map<string, RunningRequest>()
  private readonly watched = new WeakSet<object>()

  constructor(webRequest: WebRequestStandIn) {
    this.webRequest = webRequest
  }

  follow(page: ProtocolSession): void {
    page.on('Network.requestWillBeSent', (event) => {
      if (event.redirectResponse) this.redirected(event, event.redirectResponse)
      const details = describeRequest({ ...event, networkId: event.requestId })
      this.running.set(event.requestId, { details })
      this.forgetWith(details.webContents)
    })
    page.on('Network.responseReceived', ({ requestId, response }) => {
      const request = this.running.get(requestId)
      if (!request) return
      request.answer = describeAnswer(response)
      this.webRequest.tell('onResponseStarted', { ...request.details, ...request.answer })
    })
    page.on('Network.loadingFinished', ({ requestId }) => {
      const { details, answer } = this.end(requestId) ?? {}
      if (details && answer) {
        this.webRequest.tell('onCompleted', { ...details, ...answer, error: 'net::OK' })
      }
    })
    page.on('Network.loadingFailed', ({ requestId, errorText }) => {
      const { details, answer } = this.end(requestId) ?? {}
      if (!details) return
      this.webRequest.tell('onErrorOccurred', {
        ...details,
        fromCache: answer?.fromCache ?? false,
        error: errorText.replace(/\.Inspector$/u, ''),
      })
    })
  }

  /** The browser tells no end of a closed page's requests, and they would keep its window in memory. */
  private forgetWith(contents: RequestDetails['webContents']): void {
    if (!contents || this.watched.has(contents)) return
    this.watched.add(contents)
    contents.once('destroyed', () => {
      for (const [requestId, { details }] of this.running) {
        if (details.webContents === contents) this.end(requestId)
      }
    })
  }

  private redirected(
    { requestId, request }: Protocol.Network.RequestWillBeSentEvent,
    answer: Answer,
  ) {
    const details = this.running.get(requestId)?.details
    if (!details) return
    this.webRequest.tell('onBeforeRedirect', {
      ...details,
      ...describeAnswer(answer),
      redirectURL: toHost(request.url),
      ip: answer.remoteIPAddress,
    })
  }

  private end(requestId: string): RunningRequest | undefined {
    const request = this.running.get(requestId)
    this.running.delete(requestId)
    forgetRequest(requestId)
    return request
  }
}

function describeAnswer({ status, statusText, headers: lines, fromDiskCache }: Answer) {
  const headers = Object.entries(lines).flatMap(([name, values]) =>
    // The browser writes several headers of one name as lines.
    values.split('\n').map((value) => ({ name, value })),
  )
  return {
    ...describeReply({ statusCode: status, statusMessage: statusText, headers }),
    fromCache: fromDiskCache ?? false,
  }
}
