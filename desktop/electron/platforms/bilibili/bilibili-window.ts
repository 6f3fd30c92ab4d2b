import { BILIBILI_EDITOR } from '../../accounts/login-rules/platform-editors.ts'
import { BILIBILI } from '../../core/settings/platforms.ts'
import { openEditorWindow, type EditorWindow } from '../kit/platform-window.ts'
import type { PlatformWindowInput } from '../kit/run-adapter.ts'
import {
  NATIVE_PICKER_GRANT_MS,
  nativeImageEntry,
  type ImageEntry,
} from '../kit/staged/native-image-entry.ts'
import { stagedGate } from '../kit/staged/staged-gate.ts'
import { ARTICLE_HOSTS, publicBilibiliUrl } from './bilibili-addresses.ts'
import {
  BILIBILI_TRAITS,
  IMAGE_TOOL,
  UPLOAD_ROOT,
  type BilibiliCommands,
} from './bilibili-commands.ts'
import { sanitizeBilibiliImageModel } from './bilibili-image-model.ts'
import bilibiliEditorCommand from './page/bilibili-editor.page.ts?page'
import readBilibiliImageModel from './page/bilibili-image-model.page.ts?page'

export const BILIBILI_PAGES = {
  platformKey: 'bilibili',
  name: 'B站专栏',
  errorPrefix: 'BL',
  commandFunction: bilibiliEditorCommand,
  commands: BILIBILI_TRAITS,
  commandHosts: [BILIBILI.creatorHost, ...ARTICLE_HOSTS],
  guardsReloadedEditor: true,
  scrollsToResult: true,
} as const

export type BilibiliWindow = EditorWindow<BilibiliCommands> & ImageEntry

export async function createBilibiliPublishingWindow(
  input: PlatformWindowInput,
): Promise<BilibiliWindow> {
  const browser = await openEditorWindow<BilibiliCommands>(input, {
    ...BILIBILI_PAGES,
    ...stagedGate(BILIBILI_EDITOR, publicBilibiliUrl),
    readPageData: readBilibiliImageModel,
    parsePageData: sanitizeBilibiliImageModel,
    transientInputRoot: IMAGE_TOOL,
    pickerGrantTimeoutMs: NATIVE_PICKER_GRANT_MS,
  })
  const imageCommand = nativeImageEntry(browser, {
    signal: input.signal,
    rootAttribute: UPLOAD_ROOT,
    transientRoot: IMAGE_TOOL,
    ask: (request) => browser.command('image', request),
  })
  return { ...browser, imageCommand }
}
