import { NETEASE_EDITOR } from '../../accounts/login-rules/platform-editors.ts'
import { NETEASE } from '../../core/settings/platforms.ts'
import { openEditorWindow, type EditorWindow } from '../kit/platform-window.ts'
import { probePublicPage, type ProbeOptions } from '../kit/public-probe.ts'
import type { PlatformWindowInput } from '../kit/run-adapter.ts'
import {
  ARTICLE_HOSTS,
  isAmongArticles,
  isNeteaseList,
  publicNeteaseUrl,
} from './netease-addresses.ts'
import { NETEASE_TRAITS, type NeteaseCommands } from './netease-commands.ts'
import neteaseEditorCommand from './page/netease-editor.page.ts?page'

export const NETEASE_PAGES = {
  platformKey: 'netease',
  name: '网易号',
  errorPrefix: 'NE',
  commandFunction: neteaseEditorCommand,
  commands: NETEASE_TRAITS,
  commandHosts: [NETEASE.creatorHost, ...ARTICLE_HOSTS],
  guardsReloadedEditor: true,
  isFragmentList: isNeteaseList,
} as const

export interface NeteaseWindow extends EditorWindow<NeteaseCommands> {
  /** Reloads a page that is still blank, and answers whether it did. */
  reloadEditor(): Promise<boolean>
}

export async function createNeteasePublishingWindow(
  input: PlatformWindowInput,
): Promise<NeteaseWindow> {
  const browser = await openEditorWindow<NeteaseCommands>(input, {
    ...NETEASE_PAGES,
    editorUrl: NETEASE_EDITOR,
    loadTimeoutMs: 90_000,
    gates: (url, { armed }) =>
      url.hostname === NETEASE.creatorHost ? armed : isAmongArticles(url),
  })
  return {
    ...browser,
    async reloadEditor() {
      const { blank, ready } = await browser.command('inspect')
      if (!blank || ready) return false
      input.signal.throwIfAborted()
      // The cache may hold what has failed.
      browser.window.webContents.reloadIgnoringCache()
      return true
    },
  }
}

export function probeNeteasePublic({ url, ...options }: ProbeOptions & { url: string }) {
  return probePublicPage(
    {
      ...NETEASE_PAGES,
      name: '网易号 · 核对已提交文章',
      commandHosts: [NETEASE.articleHost],
      canonical: publicNeteaseUrl,
    },
    url,
    options,
  )
}
