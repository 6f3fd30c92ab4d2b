import { afterEach, beforeEach, expect, vi } from 'vitest'
import type { PlatformKey } from '#bridge/platforms.ts'
import type { BrowserCookie } from '../../accounts/outside-windows/browser-cookie.ts'
import { htmlReply } from '../../accounts/window-testing.ts'
import type { RuntimeContext, TaskPageScripts } from '../adapter-contract.ts'
import { builtinPageScripts, type PublishingPackContents } from '../scripts/page-scripts.ts'
import { GUARDS, LOOKS, LOOKS_AT_RESULT, OPENS_PICKER, UPLOADS } from './command-traits.ts'
import { createPublishingWindow } from './publishing-window.ts'
import type {
  PublishingWindow,
  PublishingWindowDefinition,
  PublishingWindowOptions,
} from './window-contract.ts'

export const HOST = 'https://zhuanlan.zhihu.com'
export const EDITOR = `${HOST}/write`

const PLATFORM_HOSTS = [
  'zhuanlan.zhihu.com',
  'member.bilibili.com',
  'creator.xiaohongshu.com',
  'creator.douyin.com',
  'mp.163.com',
  'mp.toutiao.com',
  'mp.weixin.qq.com',
  'baijiahao.baidu.com',
]

type Answer = string | (() => Response | Promise<Response>)

/** Small pages for real windows. An address that nobody has set answers an empty one. */
export function smallSite() {
  const pages = new Map<string, Answer>()
  const requests: { url: string; cookie: string | null }[] = []
  afterEach(() => {
    pages.clear()
    requests.length = 0
    vi.restoreAllMocks()
  })
  return {
    hosts: [...PLATFORM_HOSTS, 'www.zhihu.com', 'elsewhere.example'],
    pages,
    requests,
    timesAsked: (address: string) => requests.filter(({ url }) => url === address).length,
    async fetch({ url, headers }: Request): Promise<Response> {
      requests.push({ url, cookie: headers.get('cookie') })
      const page = pages.get(url) ?? '<title>平台</title>'
      return typeof page === 'string' ? htmlReply(page) : page()
    },
  }
}

const COMMANDS = {
  inspect: { ...LOOKS, unwatched: true as const },
  check: LOOKS,
  'submit-target': LOOKS,
  intent: LOOKS_AT_RESULT,
  public: LOOKS_AT_RESULT,
  guard: GUARDS,
  image: OPENS_PICKER,
  coverUpload: OPENS_PICKER,
  'image-confirm': UPLOADS,
  coverConfirm: UPLOADS,
}

export type TestOptions = Partial<PublishingWindowOptions & PublishingWindowDefinition>

/** Unless told otherwise, a window of Zhihu whose page function answers what it was asked. */
export function openWindow(options: TestOptions = {}): Promise<PublishingWindow> {
  return createPublishingWindow(
    { cookies: [], ...options },
    {
      platformKey: 'zhihu',
      name: '知乎',
      errorPrefix: 'ZH',
      commandFunction: 'function (name, input) { return { ready: true, name, input } }',
      commands: COMMANDS,
      commandHosts: PLATFORM_HOSTS,
      ...options,
    },
  )
}

export async function openAt(address: string, options?: TestOptions): Promise<PublishingWindow> {
  const browser = await openWindow(options)
  await browser.load(address)
  await shown(browser, address)
  return browser
}

export function shown(
  { window }: Pick<PublishingWindow, 'window'>,
  address: string,
): Promise<void> {
  return vi.waitFor(() => {
    expect(window.webContents.getURL()).toBe(address)
    expect(window.webContents.isLoadingMainFrame()).toBe(false)
  })
}

export function inPage(
  { window }: Pick<PublishingWindow, 'window'>,
  code: string,
): Promise<unknown> {
  return window.webContents.executeJavaScript(code, true)
}

/** A script whose document goes may never answer. */
export function leavePage(browser: PublishingWindow, code: string): void {
  void inPage(browser, code)
}

export function packScripts(
  platformKey: PlatformKey,
  contents: Partial<PublishingPackContents>,
  runtimeContext?: RuntimeContext,
): TaskPageScripts {
  const binding = { source: 'pack', sequence: 7, sha256: 'a'.repeat(64), proof: '' } as const
  return { ...builtinPageScripts(platformKey), ...binding, ...contents, runtimeContext }
}

/** The scripts of a task whose observer answers what the page's `<body data-state>` holds. */
export function scriptedState(platformKey: PlatformKey, context?: RuntimeContext): TaskPageScripts {
  const source = `function () { return JSON.parse(document.body.dataset.state ?? '{}') }`
  return packScripts(platformKey, { functions: { runtimeState: { source } } }, context)
}

export async function setState(browser: PublishingWindow, state: object): Promise<void> {
  await inPage(browser, `document.body.dataset.state = ${JSON.stringify(JSON.stringify(state))}`)
}

export function cookie(name: string, value: string, domain: string): BrowserCookie {
  return { name, value, domain, path: '/', secure: true }
}

/** Sets the host's clock against the page's, by which a script judges its deadline. */
export function shiftHostClock(byMs: number): void {
  vi.spyOn(Date, 'now').mockImplementation(() => new Date().getTime() + byMs)
}

/** On a busy machine a script may start after the half second that it is given. */
export function keepScriptsInTime(): void {
  beforeEach(() => shiftHostClock(30_000))
}

export function failure(code: string, message?: string): unknown {
  return expect.objectContaining({ code, ...(message && { message }) })
}

/** A promise that the test settles. */
export function held<T = void>(): { promise: Promise<T>; release: (value: T) => void } {
  let release!: (value: T) => void
  const promise = new Promise<T>((resolve) => {
    release = resolve
  })
  return { promise, release }
}
