import { CTRIP_LOGIN } from '../../accounts/login-rules/login-cookies.ts'
import { CTRIP_EDITOR } from '../../accounts/login-rules/platform-editors.ts'
import { CTRIP } from '../../core/settings/platforms.ts'
import { openEditorWindow, type EditorWindow } from '../kit/platform-window.ts'
import type { PlatformWindowInput } from '../kit/run-adapter.ts'
import { isCtripEditor, PUBLIC_HOSTS } from './ctrip-addresses.ts'
import { CTRIP_TRAITS, type CtripCommands } from './ctrip-commands.ts'
import ctripEditorCommand from './page/ctrip-editor.page.ts?page'

export const CTRIP_PAGES = {
  platformKey: 'ctrip',
  name: '携程',
  errorPrefix: 'CTRIP',
  commandFunction: ctripEditorCommand,
  commands: CTRIP_TRAITS,
  commandHosts: [CTRIP.creatorHost, ...PUBLIC_HOSTS],
  guardsReloadedEditor: true,
} as const

export interface CtripWindow extends EditorWindow<CtripCommands> {
  authenticated(): Promise<boolean>
}

export async function createCtripPublishingWindow(
  input: PlatformWindowInput,
): Promise<CtripWindow> {
  const browser = await openEditorWindow<CtripCommands>(input, {
    ...CTRIP_PAGES,
    editorUrl: CTRIP_EDITOR,
    gates: ({ hostname, href }, { armed }) =>
      hostname === CTRIP.creatorHost
        ? armed && !isCtripEditor(href)
        : PUBLIC_HOSTS.includes(hostname),
  })
  return {
    ...browser,
    authenticated: () => browser.hasCookies([CTRIP_LOGIN], { domain: CTRIP.loginDomains[0] }),
  }
}
