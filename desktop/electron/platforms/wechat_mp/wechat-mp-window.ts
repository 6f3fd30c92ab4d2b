import { WECHAT_MP_EDITOR } from '../../accounts/login-rules/platform-editors.ts'
import { openWechatMpEditor } from '../../accounts/login-rules/wechat-mp-entry.ts'
import { WECHAT_MP } from '../../core/settings/platforms.ts'
import { publishFail } from '../../publishing/publishing-error.ts'
import { openEditorWindow, type EditorWindow } from '../kit/platform-window.ts'
import type { PlatformWindowInput } from '../kit/run-adapter.ts'
import wechatMpEditorCommand from './page/wechat-mp-editor.page.ts?page'
import { isWechatMpPublicationHistory } from './wechat-mp-addresses.ts'
import { WECHAT_MP_TRAITS, type WechatMpCommands } from './wechat-mp-commands.ts'
import { WechatMpGate } from './wechat-mp-gate.ts'
import { PUBLICATION_STEPS, recordedIntent, type WechatMpIntent } from './wechat-mp-intent.ts'
import { nativeEntries, type NativeEntries } from './wechat-mp-native-entries.ts'
import { NO_SESSION } from './wechat-mp-texts.ts'

export const WECHAT_MP_PAGES = {
  platformKey: 'wechat_mp',
  name: '微信公众号',
  errorPrefix: 'WX',
  commandFunction: wechatMpEditorCommand,
  commands: WECHAT_MP_TRAITS,
  commandHosts: [WECHAT_MP.creatorHost],
  guardsReloadedEditor: true,
  isReloadable: isWechatMpPublicationHistory,
  isSubmittedList: isWechatMpPublicationHistory,
  assisted: { recordedSteps: { names: PUBLICATION_STEPS, record: recordedIntent } },
} as const

export type WechatMpWindow = EditorWindow<WechatMpCommands> &
  NativeEntries & {
    /** Has the run's nonce once its last click has passed the guard, also after the editor was left. */
    readIntent(nonce: string): Promise<Partial<WechatMpIntent>>
  }

export async function createWechatMpPublishingWindow(
  input: PlatformWindowInput,
): Promise<WechatMpWindow> {
  const { signal } = input
  const gate: WechatMpGate = new WechatMpGate({
    readIntent: (request) => browser.command('intent', request),
    onNavigation: input.onNavigation,
    isByHand: input.pageScripts.runtimeContext?.automatic === false,
  })
  const browser = await openEditorWindow<WechatMpCommands>(
    { ...input, onNavigation: (address) => gate.allows(address) },
    {
      ...WECHAT_MP_PAGES,
      loadTimeoutMs: 90_000,
      editorUrl: WECHAT_MP_EDITOR,
      gates: ({ href }, window) => gate.holdsBack(href, window),
    },
  )
  return {
    ...browser,
    ...nativeEntries(browser, signal),
    readIntent: (nonce) => gate.readIntent(nonce),
    async loadEditor() {
      const entered = await openWechatMpEditor({
        load: (address) => browser.load(address),
        url: () => browser.url(),
        signal,
        // The window holds every command back while its page waits for a person.
        async waitForLogin() {
          await browser.command('inspect')
          await browser.fetchLostParts()
        },
      })
      if (!entered) publishFail('WX_LOGIN_REQUIRED', NO_SESSION)
    },
  }
}
