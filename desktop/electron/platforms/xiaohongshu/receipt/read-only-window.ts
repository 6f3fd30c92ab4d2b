/** The window of a recovery. It knows two pages and two commands: nothing in it could edit or submit. */
import type { WebContents } from 'electron'
import { callIsolated } from '../../../core/isolated-world.ts'
import { XIAOHONGSHU } from '../../../core/settings/platforms.ts'
import { createPublishingWindow } from '../../../publishing/window/publishing-window.ts'
import { LOOKS_AT_RESULT } from '../../../publishing/window/command-traits.ts'
import type {
  PublishingWindow,
  PublishingWindowOptions,
} from '../../../publishing/window/window-contract.ts'
import { XIAOHONGSHU_TRAITS } from '../xiaohongshu-commands.ts'
import { ownValue } from '../shared/plain-data.ts'
import { isRecoveryPage } from './creator-addresses.ts'
import selectPublishedTab from './page/select-published-tab.page.ts?page'
import type { ManagerCommands } from './receipt-commands.ts'
import { MANAGER_ISOLATED_COMMANDS } from './receipt-pages.ts'

const SCRIPT_LIMIT_MS = 5000

export type ReadOnlyWindow = PublishingWindow<ManagerCommands> & {
  /** By a click inside the page, which needs neither the focus nor the host's input slot. */
  selectPublishedTab?(): Promise<{ clicked: boolean }>
}

export async function openReadOnlyWindow(
  options: PublishingWindowOptions & { signal: AbortSignal },
  noteId: string,
): Promise<ReadOnlyWindow> {
  const browser = await createPublishingWindow<ManagerCommands>(options, {
    platformKey: 'xiaohongshu',
    name: '小红书已发表笔记只读核验',
    errorPrefix: 'XHS_RECOVERY',
    pageCommandSlot: false,
    commandFunction: MANAGER_ISOLATED_COMMANDS['creator-manager-read'],
    commands: {
      ...XIAOHONGSHU_TRAITS,
      // Nobody is called to a challenge in a hidden window. The next look comes later.
      ...(options.show === false && { 'creator-published-tab-target': LOOKS_AT_RESULT }),
    },
    commandHosts: [XIAOHONGSHU.creatorHost],
    isolatedCommands: MANAGER_ISOLATED_COMMANDS,
    gateNavigation: () => true,
    beforeNavigate: (address) => isRecoveryPage(address, noteId),
  })
  return {
    ...browser,
    selectPublishedTab: () =>
      selectXiaohongshuPublishedTab(browser.window.webContents, options.signal),
  }
}

async function selectXiaohongshuPublishedTab(
  contents: WebContents,
  signal: AbortSignal,
): Promise<{ clicked: boolean }> {
  // A script never answers when its document goes. The next poll asks again.
  const limits = { limitMs: SCRIPT_LIMIT_MS, signal }
  const answer = await callIsolated(contents, selectPublishedTab, null, limits)
  return { clicked: ownValue(answer, 'clicked') === true }
}
