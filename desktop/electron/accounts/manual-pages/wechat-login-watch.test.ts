import { EventEmitter } from 'node:events'
import type { WebContents } from 'electron'
import { expect, test, vi } from 'vitest'
import type { BrowserCookie } from '../outside-windows/browser-cookie.ts'
import { watchWechatLogin } from './wechat-login-watch.ts'
import type { SaveWechatLogin } from './wechat-manual-session.ts'

const login = (session: string): BrowserCookie[] =>
  Object.entries({ bizuin: '1', slave_user: 'gh_1', slave_sid: session }).map(([name, value]) => ({
    name,
    value,
    domain: 'mp.weixin.qq.com',
    path: '/',
    hostOnly: true,
  }))

test.each([
  ['stays', 0, ['read', 'saved']],
  ['gives way to another at the same address', 1, ['read', 'read', 'saved']],
])('a login whose document %s while it is read', async (_what, replacements, steps) => {
  const taken: string[] = []
  const page = Object.assign(new EventEmitter(), {
    getURL: () => 'https://mp.weixin.qq.com/cgi-bin/home?t=home/index&token=42',
    isLoadingMainFrame: () => false,
    session: {
      cookies: {
        async get() {
          taken.push('read')
          const isReplaced = taken.length <= replacements
          if (isReplaced) page.emit('did-start-navigation', { isMainFrame: true })
          return login('new')
        },
      },
    },
  })
  const save: SaveWechatLogin = async (_cookies, guard) => {
    guard()
    taken.push('saved')
  }
  const ended = new AbortController()
  watchWechatLogin(page as unknown as WebContents, ended.signal, { cookies: login('old'), save })
  await vi.waitFor(() => {
    page.emit('did-finish-load')
    expect(taken).toContain('saved')
  })
  ended.abort()
  expect(taken.slice(0, taken.indexOf('saved') + 1)).toEqual(steps)
})
