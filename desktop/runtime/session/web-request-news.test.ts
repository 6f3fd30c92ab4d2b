import { EventEmitter } from 'node:events'
import { expect, onTestFinished, test } from 'vitest'
import type { ProtocolSession } from '../chromium/browser.ts'
import { frames, type RegisteredFrame } from '../windows/contents-registry.ts'
import { RequestNews } from './web-request-news.ts'
import type { WebRequestStandIn } from './web-request.ts'

test("a closed page's requests are let go of, and those of other pages are not", () => {
  onTestFinished(() => frames.clear())
  const told: string[] = []
  const tell = (_event: string, { url }: { url: string }) => told.push(url)
  const browser = new EventEmitter()
  new RequestNews({ tell } as unknown as WebRequestStandIn).follow(
    browser as unknown as ProtocolSession,
  )
  const pages = { closed: new EventEmitter(), open: new EventEmitter() }
  for (const [name, contents] of Object.entries(pages)) {
    frames.set(name, { contents } as unknown as RegisteredFrame)
    const request = { url: `https://${name}.example/`, method: 'GET', headers: {} }
    browser.emit('Network.requestWillBeSent', { requestId: name, frameId: name, request })
  }

  pages.closed.emit('destroyed')
  for (const requestId of Object.keys(pages)) {
    browser.emit('Network.loadingFailed', { requestId, errorText: 'net::ERR_ABORTED' })
  }
  expect(told).toEqual(['https://open.example/'])
})
