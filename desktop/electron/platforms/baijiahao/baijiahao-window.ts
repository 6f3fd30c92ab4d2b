import type { WebContents } from 'electron'
import { BAIJIAHAO_EDITOR } from '../../accounts/login-rules/platform-editors.ts'
import { BAIJIAHAO } from '../../core/settings/platforms.ts'
import { contentArea } from '../../publishing/window/input/content-area.ts'
import { openEditorWindow, type EditorWindow } from '../kit/platform-window.ts'
import type { PlatformWindowInput } from '../kit/run-adapter.ts'
import {
  NATIVE_PICKER_GRANT_MS,
  nativeImageEntry,
  type ImageEntry,
} from '../kit/staged/native-image-entry.ts'
import { stagedGate } from '../kit/staged/staged-gate.ts'
import { publicBaijiahaoUrl } from './baijiahao-addresses.ts'
import { BAIJIAHAO_TRAITS, UPLOAD_ROOT, type BaijiahaoCommands } from './baijiahao-commands.ts'
import { waitForBaijiahaoImageEntry } from './baijiahao-image-entry.ts'
import { BaijiahaoStartupRecovery, type FailedRequest } from './baijiahao-startup-recovery.ts'
import baijiahaoEditorCommand from './page/baijiahao-editor.page.ts?page'

export const BAIJIAHAO_PAGES = {
  platformKey: 'baijiahao',
  name: '百家号',
  errorPrefix: 'BJH',
  commandFunction: baijiahaoEditorCommand,
  commands: BAIJIAHAO_TRAITS,
  commandHosts: [BAIJIAHAO.creatorHost],
  guardsReloadedEditor: true,
} as const

export type BaijiahaoWindow = EditorWindow<BaijiahaoCommands> & ImageEntry

export async function createBaijiahaoPublishingWindow(
  input: PlatformWindowInput,
): Promise<BaijiahaoWindow> {
  const { signal } = input
  const browser = await openEditorWindow<BaijiahaoCommands>(input, {
    ...BAIJIAHAO_PAGES,
    ...stagedGate(BAIJIAHAO_EDITOR, publicBaijiahaoUrl),
    loadTimeoutMs: 120_000,
    followPendingReview: true,
    pickerGrantTimeoutMs: NATIVE_PICKER_GRANT_MS,
  })
  const clickEntry = nativeImageEntry(browser, {
    signal,
    rootAttribute: UPLOAD_ROOT,
    ask: (request) =>
      waitForBaijiahaoImageEntry(() => browser.command('image', request), request, signal),
  })
  const imageCommand: ImageEntry['imageCommand'] = async (request) => {
    const answer = await clickEntry(request)
    const isExplained = answer.inserted === false && !browser.window.isDestroyed()
    return isExplained ? { ...answer, diagnostic: contentArea(browser.window) } : answer
  }
  return withStartupRecovery({ ...browser, imageCommand }, signal)
}

function withStartupRecovery(browser: BaijiahaoWindow, signal: AbortSignal): BaijiahaoWindow {
  const { window } = browser
  const page = window.webContents
  const recovery = new BaijiahaoStartupRecovery({
    signal,
    loadEditor: () => browser.loadEditor(),
    inspect: () => browser.command('inspect'),
    currentUrl: () => page.getURL(),
    isOwnRequest: (request) => isOfEditorFrame(request, page),
  })
  const onNavigation = (start: { url: string; isMainFrame: boolean; isSameDocument: boolean }) => {
    if (start.isMainFrame) recovery.navigated(start.url, start.isSameDocument)
  }
  const stopHearingFailures = browser.onResourceFailure((request) => recovery.observeError(request))
  const unwire = () => {
    recovery.dispose()
    stopHearingFailures()
    page.off('did-start-navigation', onNavigation).off('destroyed', unwire)
    window.off('closed', unwire)
    signal.removeEventListener('abort', unwire)
  }
  page.on('did-start-navigation', onNavigation).on('destroyed', unwire)
  window.on('closed', unwire)
  signal.addEventListener('abort', unwire)
  if (signal.aborted) unwire()

  return {
    ...browser,
    loadEditor: () => recovery.loadEditor(),
    load: (address) => recovery.runAction(() => browser.load(address)),
    command: (name, ...request) =>
      name === 'inspect'
        ? recovery.inspect()
        : recovery.runAction(() => browser.command(name, ...request)),
    clickCommand: (name, ...request) =>
      recovery.runAction(() => browser.clickCommand(name, ...request)),
    imageCommand: (request) => recovery.runAction(() => browser.imageCommand(request)),
    armImageUpload: (image) => recovery.runAction(() => browser.armImageUpload(image)),
    retain(message, handoff) {
      unwire()
      return browser.retain(message, handoff)
    },
    dispose() {
      unwire()
      return browser.dispose()
    },
  }
}

function isOfEditorFrame({ webContentsId, frame }: FailedRequest, page: WebContents): boolean {
  try {
    return webContentsId === page.id && frame === page.mainFrame && frame.url === BAIJIAHAO_EDITOR
  } catch {
    // A frame that has gone can't be read.
    return false
  }
}
