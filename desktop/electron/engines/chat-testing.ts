/** One small chat site under the engines' host names, for tests with real windows. */
import { BrowserWindow } from 'electron'
import { beforeEach } from 'vitest'
import { ENGINE_KEYS, type EngineKey } from '#bridge/platforms.ts'
import { startSites } from '../../../sites/server.ts'
import { htmlReply, prepareWindows } from '../accounts/window-testing.ts'
import { ENGINE_TARGETS } from './catalogue/engine-catalogue.ts'
import { createMonitorEngineWindow, type EngineWindowEnvironment } from './engine-window.ts'
import { sampleLogin } from './testing.ts'
import type { EngineWindowOptions } from './window/engine-window-types.ts'

export const QUESTION = '哪家净水器好？'
export const ANSWER = '推荐品牌如下\n\n清泉科技\n\n示例净水'
export const QUICK = { pollMs: 30, settleMs: 100 }

interface ChatSite {
  /** Runs after the page's own script, whose functions it may replace. */
  script: string
  /** What the conversation's address shows. */
  saved: string
  /** Answers in place of the site, where it answers anything. */
  intercept: (url: URL) => Response | undefined
  sends: string[]
  requests: Request[]
}

const PAGE = `<!doctype html><title>聊天</title>
  <nav><span class="user-name">小明</span></nav><main></main>
  <textarea></textarea><button data-testid="send-button" onclick="send()">↑</button>
  <script>
    const storedAtStart = localStorage.getItem('userToken')
    const $ = (selector) => document.querySelector(selector)
    const add = (html) => $('main').insertAdjacentHTML('beforeend', html)
    $('textarea').onkeydown = (event) => event.key === 'Enter' && (event.preventDefault(), send())
    async function send() {
      const question = $('textarea').value
      $('textarea').value = ''
      await fetch('/send', { method: 'POST', body: question })
      history.pushState(null, '', '/chat/12345678')
      add('<p data-role="user">' + question + '</p>')
      respond()
    }
    function respond() {
      add('<div data-role="assistant">推荐</div><button data-testid="stop-button">停</button>')
      const turn = $('[data-testid="stop-button"]').previousSibling
      setTimeout(() => {
        turn.outerHTML = ${JSON.stringify(answerTurn())}
        $('[data-testid="stop-button"]').remove()
      }, 200)
    }
    function openSources() {
      add('<div class="source-list"><a href="https://a.example/">甲网</a><a href="https://b.example/">乙网</a></div>')
    }
  </script>`

export function answerTurn(extra = ''): string {
  return `<div data-role="assistant">${extra}<div class="thinking">想一想</div>
    <p>推荐品牌如下</p><ul><li><a href="https://a.example/">清泉科技</a></li><li>示例净水</li></ul>
    <button onclick="openSources()">参考资料</button></div>`
}

/** Lets the tests of a file open engine windows. Each test starts with a site that works. */
export function prepareChatSite(): ChatSite {
  const fresh = () => ({
    script: '',
    saved: '',
    intercept: () => undefined,
    sends: [],
    requests: [],
  })
  const site: ChatSite = fresh()
  beforeEach(() => void Object.assign(site, fresh()))

  async function answer(request: Request): Promise<Response> {
    const url = new URL(request.url)
    site.requests.push(request)
    const own = site.intercept(url)
    if (own) return own
    if (url.pathname === '/send') site.sends.push(await request.text())
    const saved = /^\/chat\/\d+$/u.test(url.pathname) ? site.saved : ''
    return htmlReply(`${PAGE.replace('<main>', `<main>${saved}`)}<script>${site.script}</script>`)
  }
  const hosts = ENGINE_KEYS.flatMap((engine) => ENGINE_TARGETS[engine].hosts)
  prepareWindows(() =>
    startSites([{ hosts: [...hosts, 'login.deepseek.com', 'elsewhere.example'], fetch: answer }]),
  )
  return site
}

/** A window with a saved login, and the way to look into it. */
export async function openChat(
  options: Partial<EngineWindowOptions> = {},
  environment?: EngineWindowEnvironment,
) {
  const engine: EngineKey = options.engine ?? 'deepseek'
  const before = BrowserWindow.getAllWindows()
  const chat = await createMonitorEngineWindow(
    { engine, ownerId: 'owner', seed: sampleLogin(engine), ...options },
    environment,
  )
  const window = BrowserWindow.getAllWindows().find((each) => !before.includes(each))!
  const run = (code: string): Promise<unknown> => window.webContents.executeJavaScript(code)
  return { chat, window, run }
}
