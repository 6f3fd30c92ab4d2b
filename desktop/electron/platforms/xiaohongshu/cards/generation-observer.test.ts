/*
 * Drives the observer with a fake debugger connection and hand-made protocol events, and reads the
 * results from its snapshots, receipt and transaction. `watchedPage` builds the page, `begun`
 * starts a batch with owned evidence, and `generated` goes on to an answered generation that lacks
 * just the first card. Each test then supplies, spoils or repeats the missing part. Events are
 * emitted synchronously, whereas the frame tree and the response body arrive through promises, and
 * several tests rely on that gap.
 */
import { EventEmitter } from 'node:events'
import type { WebContents } from 'electron'
import { expect, onTestFinished, test, vi } from 'vitest'
import { layoutEvidence } from '../layout/proof/testing.ts'
import { CREATOR_ORIGIN } from '../xiaohongshu-addresses.ts'
import { GENERATION_URL } from './generation-exchange.ts'
import { attachXiaohongshuGenerationDiagnostics } from './generation-observer.ts'
import { CARD_URLS, requestBody, responseBody } from './testing.ts'

const DOCUMENT = { frameId: 'main', loaderId: 'first', type: 'Fetch' }
const [FIRST_CARD = '', ...OTHER_CARDS] = CARD_URLS

/**
 * `body` is what the fake debugger answers to any command but `Page.getFrameTree`, so it stands in
 * for the result of `Network.getResponseBody`.
 */
function watchedPage(body: object = { body: responseBody(), base64Encoded: false }) {
  const frame = { id: 'main', loaderId: 'first', url: `${CREATOR_ORIGIN}/publish` }
  const connection = Object.assign(new EventEmitter(), {
    isAttached: () => true,
    sendCommand: async (method: string) =>
      method === 'Page.getFrameTree' ? { frameTree: { frame } } : body,
  })
  const contents = Object.assign(new EventEmitter(), {
    debugger: connection,
    isDestroyed: () => false,
  })
  const observer = attachXiaohongshuGenerationDiagnostics(contents as unknown as WebContents)
  onTestFinished(() => observer.dispose())
  const emit = (method: string, params: object) => connection.emit('message', {}, method, params)
  let requests = 0

  // Sends request, response and finish in one synchronous run under a fresh request ID. `from`
  // overrides the document's fields and `response` the answer's, so a case can put a single field
  // wrong.
  function exchange(request: { url: string }, response: object, from: object = {}): void {
    const event = { ...DOCUMENT, requestId: `request-${(requests += 1)}`, ...from }
    emit('Network.requestWillBeSent', { ...event, request })
    emit('Network.responseReceived', {
      ...event,
      response: { url: request.url, status: 200, ...response },
    })
    emit('Network.loadingFinished', event)
  }

  return {
    observer,
    contents,
    frame,
    emit,
    // The default type has capitals and a parameter, so every plain download also checks that the
    // image type is matched regardless of case and up to the semicolon.
    download(url: string, response = {}, from = {}) {
      const request = { url, method: 'GET' }
      exchange(request, { mimeType: 'IMAGE/PNG; a=b', ...response }, from)
    },
    // The body is read asynchronously after the last event, so this waits until the stage has left
    // 'reading-response', whether for 'complete' or 'failed'.
    async generate(response = {}, from = {}) {
      const request = { url: GENERATION_URL, method: 'POST', postData: requestBody() }
      exchange(request, response, from)
      await expect.poll(() => observer.snapshot().stage).not.toBe('reading-response')
    },
  }
}

type Page = ReturnType<typeof watchedPage>

async function begun(body?: object): Promise<Page> {
  const page = watchedPage(body)
  await page.observer.begin(layoutEvidence())
  return page
}

/**
 * The first card is left out on purpose: with two of three cards completed there is no transaction
 * yet, and the test decides what becomes of the third.
 */
async function generated(): Promise<Page> {
  const page = await begun()
  await page.generate()
  for (const url of OTHER_CARDS) page.download(url)
  return page
}

test('one request, its answer and every card make a transaction, of which no value is told', async () => {
  const page = await begun()
  // The same request from an inner frame is counted as foreign and doesn't take the place of the
  // real one that follows.
  await page.generate({}, { frameId: 'inner' })
  // Not awaited: the three events have been heard by the time the call returns, but the body
  // hasn't, so the next download comes before the receipt that names its address.
  const answered = page.generate()
  // The page has its answer before we have read it.
  page.download(FIRST_CARD)
  await answered
  expect(page.observer.transaction()).toBeUndefined()
  for (const url of OTHER_CARDS) page.download(url)
  const { observer } = page
  expect(observer.transaction()).toEqual({
    receipt: observer.receipt(),
    assurance: 'controlled-official-transaction',
    completedDownloads: 3,
  })
  const told = observer.snapshot()
  expect(told).toMatchObject({ reason: 'schema-observed', ignoredForeign: 1, responseBodyReads: 1 })
  expect(told.sourceImageShapes.map(({ card }) => card)).toEqual([1, 0])
  expect(told.request?.nodes).toContainEqual(
    expect.objectContaining({ path: '$.article_content::<json>.cards[0].type', nodeType: 'doc' }),
  )
  // The patterns look for addresses, signatures and text of the article, none of which may show up
  // in what the observer tells.
  expect(JSON.stringify([told, observer.proofSnapshot()])).not.toMatch(/:\/\/|sign=|甲|春/u)

  observer.dispose()
  // Disposing after completion keeps the stage, yet the transaction is gone because the observer
  // is no longer attached.
  expect([observer.snapshot().stage, observer.transaction()]).toEqual(['complete', undefined])
})

test('copied evidence begins nothing, and a window has one batch', async () => {
  const { observer } = watchedPage()
  const evidence = layoutEvidence()
  const refused = (reason: string) => ({ started: false, reason })
  // The spread makes an equal but different object, which doesn't count as owned evidence. The
  // refusal comes before the batch is taken, so the next call can still start.
  expect(await observer.begin({ ...evidence })).toEqual(refused('layout-evidence-unconfirmed'))
  expect(await observer.begin(evidence)).toMatchObject({ started: true })
  expect(await observer.begin(evidence)).toEqual(refused('batch-consumed'))
})

test('no other page than the creator centre is bound', async () => {
  const { observer, frame } = watchedPage()
  frame.url = 'https://example.com/publish'
  const beginning = await observer.begin(layoutEvidence())
  expect(beginning).toEqual({ started: false, reason: 'main-frame-unavailable' })
})

test('a generation that was sent before the document was bound fails the batch', async () => {
  const page = watchedPage()
  // `begin` is left waiting for the frame tree, so no frame is bound when the generation request
  // is heard.
  const beginning = page.observer.begin(layoutEvidence())
  await page.generate()
  expect(await beginning).toEqual({ started: false, reason: 'request-before-ready' })
})

// In the overflow case two cards are already noted. 94 of the 95 downloads fill the 96 places and
// the last one finds them taken, so the overflow withholds the transaction even though the first
// card did arrive.
test.each<[string, (page: Page) => unknown, object]>([
  [
    'fetched twice',
    (page) => [page.download(FIRST_CARD), page.download(FIRST_CARD)],
    { failedDownloads: 1 },
  ],
  ['refused', (page) => page.download(FIRST_CARD, { status: 403 }), { failedDownloads: 1 }],
  [
    'answered from elsewhere',
    (page) => page.download(FIRST_CARD, { url: 'other' }),
    { failedDownloads: 1 },
  ],
  [
    'no image',
    (page) => page.download(FIRST_CARD, { mimeType: 'text/html' }),
    { pendingDownloads: 1 },
  ],
  [
    'fetched by another frame',
    (page) => page.download(FIRST_CARD, {}, { frameId: 'inner' }),
    { pendingDownloads: 1 },
  ],
  [
    'among too many downloads',
    (page) =>
      Array.from({ length: 95 }, (_none, index) => page.download(FIRST_CARD + 'x'.repeat(index))),
    { downloadOverflow: true },
  ],
])('a card that is %s leaves no transaction', async (_name, fetchCard, proof) => {
  const page = await generated()
  fetchCard(page)
  expect(page.observer.proofSnapshot()).toMatchObject({
    officialTransactionVerified: false,
    ...proof,
  })
  expect(page.observer.transaction()).toBeUndefined()
})

test('the calls with which the platform stores many cards crowd none of them out', async () => {
  const page = await begun()
  const call = () => page.download(`${CREATOR_ORIGIN}/api/permit`, { mimeType: 'application/json' })
  // 200 calls are more than the 96 downloads that may be noted as possible cards. If they took up
  // places, the cards fetched afterwards would overflow and no transaction would come about.
  for (let calls = 0; calls < 200; calls += 1) call()
  await page.generate()
  for (const url of CARD_URLS) page.download(url)
  expect(page.observer.transaction()).toBeDefined()
})

test.each<[string, (page: Page) => unknown, string]>([
  ['a second generation', (page) => page.generate(), 'duplicate-request'],
  [
    'a change of the history',
    (page) => page.emit('Page.navigatedWithinDocument', DOCUMENT),
    'navigation',
  ],
  [
    'a navigation',
    (page) => page.contents.emit('did-start-navigation', { isMainFrame: true }),
    'navigation',
  ],
  ['a detached debugger', (page) => page.contents.debugger.emit('detach'), 'debugger-detached'],
])('%s withdraws the transaction', async (_name, disturb, reason) => {
  const page = await generated()
  const { observer } = page
  page.download(FIRST_CARD)
  // Checked before the disturbance, so that the missing transaction afterwards is known to be
  // withdrawn and not just never made.
  expect(observer.transaction()).toBeDefined()
  await disturb(page)
  expect([observer.snapshot().reason, observer.receipt(), observer.transaction()]).toEqual([
    reason,
    undefined,
    undefined,
  ])
})

// The error status is the one case that ends as 'complete': its body is read and projected, but
// the check yields no receipt. The oversized body is 1,048,577 spaces, one more than 2 ** 20.
test.each<[string, { body?: object; response?: object; from?: object }, string]>([
  ['an error status', { response: { status: 500 } }, 'http-error-schema-observed'],
  ['a redirect', { response: { url: 'other' } }, 'redirect'],
  ['another document', { from: { loaderId: 'second' } }, 'document-mismatch'],
  [
    'a page for an answer',
    { body: { body: '<html>', base64Encoded: false } },
    'response-json-invalid',
  ],
  ['base64 with spare bits', { body: { body: 'e31=', base64Encoded: true } }, 'base64-invalid'],
  [
    'too large an answer',
    { body: { body: ' '.repeat(2 ** 20 + 1), base64Encoded: false } },
    'body-limit',
  ],
])('%s leaves no receipt', async (_name, { body, response, from }, reason) => {
  const page = await begun(body)
  await page.generate(response, from)
  expect([page.observer.snapshot().reason, page.observer.receipt()]).toEqual([reason, undefined])
})

test('a request of another document fails the batch before any answer', async () => {
  const { emit, observer } = await begun()
  const request = { url: GENERATION_URL, method: 'POST', postData: requestBody() }
  // The request goes out alone, which shows that the failure doesn't wait for a response or a
  // finish.
  emit('Network.requestWillBeSent', { ...DOCUMENT, loaderId: 'second', requestId: '1', request })
  expect(observer.snapshot().reason).toBe('document-mismatch')
})

test('the time in which the run stands still is not taken from the observation', async () => {
  vi.useFakeTimers()
  onTestFinished(() => void vi.useRealTimers())
  const { observer } = watchedPage()
  // `activeMs` is the run's own clock. While it stays at 0, the timer fires every 600,000 ms,
  // finds the full time left and is set again, five times within 3,000,000 ms. Once the clock
  // reads 600,000, the next firing finds nothing left and fails the batch.
  let activeMs = 0
  await observer.begin(layoutEvidence(), () => activeMs)
  vi.advanceTimersByTime(3_000_000)
  expect(observer.snapshot().stage).toBe('observing')
  activeMs = 600_000
  vi.advanceTimersByTime(600_000)
  expect(observer.snapshot().reason).toBe('observation-timeout')
})
