import { EventEmitter } from 'node:events'
import { setImmediate as settled } from 'node:timers/promises'
import { expect, test } from 'vitest'
import { DouyinCreatorObserver } from './douyin-creator-observer.ts'

const CREATOR = 'https://creator.douyin.com'
const LIST = `${CREATOR}/janus/douyin/creator/pc/work_list/`
const [ID, TWIN_ID] = ['7400000000000000001', '7400000000000000002']
const NOW_MS = 1_700_000_000_000
const SOUGHT = { mediaKind: 'video', title: '标题', caption: '', imageCount: 0 } as const
const TWINS = {
  status_code: 0,
  aweme_list: [ID, TWIN_ID].map((id) => ({
    aweme_id: id,
    create_time: NOW_MS,
    desc: '标题',
    status: { reviewed: 1 },
  })),
}

/** A request's id is its answer's body. */
function observedPage() {
  const connection = Object.assign(new EventEmitter(), {
    isAttached: () => true,
    sendCommand: async (_method: string, { requestId }: { requestId?: string }) => ({
      body: requestId,
      base64Encoded: false,
    }),
  })
  const page = Object.assign(new EventEmitter(), {
    debugger: connection,
    address: `${CREATOR}/creator-micro/content/manage`,
    getURL: (): string => page.address,
    isDestroyed: () => false,
  })
  const observer = new DouyinCreatorObserver(page as never)
  async function receive(url: string, body: object, status = 200) {
    const requestId = JSON.stringify(body)
    for (const method of ['Network.responseReceived', 'Network.loadingFinished']) {
      connection.emit('message', {}, method, { requestId, response: { url, status } })
    }
    await settled()
  }
  const send = (url: string, answer = {}) => {
    const requestId = JSON.stringify(answer)
    connection.emit('message', {}, 'Network.requestWillBeSent', { requestId, request: { url } })
  }
  const match = () => observer.match({ ...SOUGHT, sinceMs: NOW_MS, nowMs: NOW_MS })
  return { page, observer, send, receive, match }
}

test('the answer to the click tells twins apart, on the list of works and until the page is gone', async () => {
  const { page, receive, match } = observedPage()
  await receive(LIST, TWINS)
  expect(match()).toEqual({ state: 'ambiguous' })

  const create = `${CREATOR}/web/api/media/aweme/create_v2`
  await receive(create, { status_code: 0, aweme: { aweme_id: TWIN_ID } })
  await receive(create, { status_code: 4, aweme: { aweme_id: ID } })
  expect(match()).toMatchObject({ url: `https://www.douyin.com/video/${TWIN_ID}` })

  const { address } = page
  page.address = `${CREATOR}/creator-micro/content/upload`
  expect(match()).toBeNull()
  page.address = address
  page.emit('destroyed')
  await receive(LIST, TWINS)
  expect(match()).toBeNull()
})

test('a work counts as sent from its request on, until the platform refuses it', async () => {
  const { observer, send, receive } = observedPage()
  const create = `${CREATOR}/web/api/media/aweme/create_v2/?a=1`
  const heard: boolean[] = []
  observer.onWorkSent = () => heard.push(observer.isWorkSent)
  send(LIST)
  expect([observer.isWorkSent, heard]).toEqual([false, []])
  const refusal = { status_code: 4 }
  send(create, refusal)
  expect([observer.isWorkSent, heard]).toEqual([true, [true]])
  await receive(create, refusal)
  expect(observer.isWorkSent).toBe(false)
  send(create, refusal)
  // The page has sent it again by the time that the first answer is read.
  send(create)
  await receive(create, refusal)
  expect(observer.isWorkSent).toBe(true)
  await receive(create, {}, 502)
  expect(observer.isWorkSent).toBe(true)
})

test.each([
  ['of scheduled works', `${LIST}?status=4`, TWINS, 200],
  ['of another host', LIST.replace('creator.', 'www.'), TWINS, 200],
  ['that failed', LIST, TWINS, 500],
  ['of more than 2 MiB', LIST, { ...TWINS, more: 'x'.repeat(2 * 1024 * 1024) }, 200],
])('a list %s is not kept', async (_list, url, body, status) => {
  const { receive, match } = observedPage()
  await receive(url, body, status)
  expect(match()).toBeNull()
})
