import { SOHU_EDITORS } from '../../accounts/login-rules/platform-editors.ts'
import { SOHU } from '../../core/settings/platforms.ts'
import { openEditorWindow, type EditorWindow } from '../kit/platform-window.ts'
import { probePublicPage, type ProbeOptions } from '../kit/public-probe.ts'
import type { PlatformWindowInput } from '../kit/run-adapter.ts'
import sohuEditorCommand from './page/sohu-editor.page.ts?page'
import { creatorPath, isLandingPath, publicSohuUrl } from './sohu-addresses.ts'
import { SOHU_TRAITS, type SohuCommands } from './sohu-commands.ts'

const RESUME_PAUSE_MS = 30_000
const HOSTS: readonly string[] = [SOHU.creatorHost, SOHU.articleHost]

export const SOHU_PAGES = {
  platformKey: 'sohu',
  name: '搜狐',
  errorPrefix: 'SH',
  commandFunction: sohuEditorCommand,
  commands: SOHU_TRAITS,
  commandHosts: HOSTS,
  guardsReloadedEditor: true,
  handoffTexts: {
    SH_REALNAME_REQUIRED: {
      reason:
        '搜狐账号尚未完成实名认证，暂时不能发布文章。请在搜狐完成实名认证，再回到 VYR 的发布记录重试。',
    },
  },
} as const

export interface SohuWindow extends EditorWindow<SohuCommands> {
  /** Loads the editor when the window rests on a home page or the list, and answers whether it did. */
  resumeEditor(): Promise<boolean>
}

export async function createSohuPublishingWindow(input: PlatformWindowInput): Promise<SohuWindow> {
  const browser = await openEditorWindow<SohuCommands>(input, {
    ...SOHU_PAGES,
    editorUrl: SOHU_EDITORS[0],
    gates: ({ hostname }) => HOSTS.includes(hostname),
  })
  const isLoading = () => browser.window.webContents.isLoadingMainFrame()
  let resumedAt = 0
  return {
    ...browser,
    async resumeEditor() {
      input.signal.throwIfAborted()
      const address = browser.url()
      const isDue = Date.now() - resumedAt >= RESUME_PAUSE_MS
      const path = creatorPath(address)
      // A sign-in ends on the site's first page.
      const isElsewhere = path === '' || isLandingPath(path)
      if (!isElsewhere || !isDue || isLoading()) return false
      const isSafe = await browser.isSafeToReload()
      input.signal.throwIfAborted()
      if (!isSafe || browser.url() !== address || isLoading()) return false
      resumedAt = Date.now()
      await browser.loadEditor()
      return true
    },
  }
}

export function probeSohuPublic({ url, ...options }: ProbeOptions & { url: string }) {
  return probePublicPage(
    {
      ...SOHU_PAGES,
      name: '搜狐 · 核对已提交文章',
      commandHosts: [SOHU.articleHost],
      canonical: publicSohuUrl,
    },
    url,
    options,
  )
}
