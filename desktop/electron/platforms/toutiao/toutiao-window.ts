import { DOUYIN_SESSION } from '../../accounts/login-rules/login-cookies.ts'
import { TOUTIAO_EDITOR } from '../../accounts/login-rules/platform-editors.ts'
import { TOUTIAO } from '../../core/settings/platforms.ts'
import { openEditorWindow, type EditorWindow } from '../kit/platform-window.ts'
import type { PlatformWindowInput } from '../kit/run-adapter.ts'
import { clearDraft, fillDraft, type ClearAnswer } from './input/toutiao-field-writing.ts'
import { prepareImageSlot, type SlotAnswer } from './input/toutiao-image-slot.ts'
import { NativeEditor } from './input/toutiao-native-editor.ts'
import toutiaoEditorCommand from './page/toutiao-editor.page.ts?page'
import { isToutiaoList, PUBLIC_HOSTS } from './toutiao-addresses.ts'
import {
  TOUTIAO_TRAITS,
  type Draft,
  type FillAnswer,
  type ToutiaoCommands,
} from './toutiao-commands.ts'

export const TOUTIAO_PAGES = {
  platformKey: 'toutiao',
  name: '今日头条',
  errorPrefix: 'TT',
  commandFunction: toutiaoEditorCommand,
  commands: TOUTIAO_TRAITS,
  commandHosts: [TOUTIAO.creatorHost, ...PUBLIC_HOSTS],
  guardsReloadedEditor: true,
  isSubmittedList: isToutiaoList,
  assisted: { openingSteps: ['no-ad-confirm', 'no-ad-confirm-preview'] },
} as const

/** The editor keeps only what trusted input has made; these edits are sent natively. */
export interface ToutiaoWindow extends EditorWindow<ToutiaoCommands> {
  clearDraft(): Promise<ClearAnswer>
  fillDraft(draft: Draft): Promise<FillAnswer>
  prepareImage(image: { marker: string }): Promise<SlotAnswer>
  /** Its session holds a login. The platform may have ended it all the same. */
  authenticated(): Promise<boolean>
}

export async function createToutiaoPublishingWindow(
  input: PlatformWindowInput,
): Promise<ToutiaoWindow> {
  const browser = await openEditorWindow<ToutiaoCommands>(input, {
    ...TOUTIAO_PAGES,
    editorUrl: TOUTIAO_EDITOR,
    uploadName: '头条',
    gates: ({ hostname, href }) => PUBLIC_HOSTS.includes(hostname) || isToutiaoList(href),
  })
  const editor = new NativeEditor(browser, input.signal)
  return {
    ...browser,
    clearDraft: () => clearDraft(editor),
    fillDraft: (draft) => fillDraft(editor, draft),
    prepareImage: ({ marker }) => prepareImageSlot(editor, marker),
    authenticated: () => browser.hasCookies([DOUYIN_SESSION], { domain: TOUTIAO.loginDomains[0] }),
  }
}
