import type { Session } from 'electron'
import { CreatorSessionInspector } from '../../accounts/inquiry/creator-session.ts'
import { platformCookies } from '../../accounts/login-rules/login-recognition.ts'
import { DAYU_EDITOR } from '../../accounts/login-rules/platform-editors.ts'
import { DAYU } from '../../core/settings/platforms.ts'
import { openEditorWindow, type EditorWindow } from '../kit/platform-window.ts'
import type { PlatformWindowInput } from '../kit/run-adapter.ts'
import { stagedGate } from '../kit/staged/staged-gate.ts'
import { publicDayuUrl } from './dayu-addresses.ts'
import { DAYU_TRAITS, type DayuCommands } from './dayu-commands.ts'
import dayuEditorCommand from './page/dayu-editor.page.ts?page'

export const DAYU_PAGES = {
  platformKey: 'dayu',
  name: '大鱼号',
  errorPrefix: 'DY',
  commandFunction: dayuEditorCommand,
  commands: DAYU_TRAITS,
  commandHosts: [DAYU.creatorHost, DAYU.articleHost],
  guardsReloadedEditor: true,
  isReloadable: (address: string) => address === DAYU_EDITOR,
} as const

export type DayuWindow = EditorWindow<DayuCommands>

export async function createDayuPublishingWindow(input: PlatformWindowInput): Promise<DayuWindow> {
  const browser = await openEditorWindow<DayuCommands>(input, {
    ...DAYU_PAGES,
    ...stagedGate(DAYU_EDITOR, publicDayuUrl),
    loadTimeoutMs: 90_000,
  })
  const { session } = browser.window.webContents
  return { ...browser, verifiedSessionCookies: () => confirmedLogin(session, input.signal) }
}

/** Only a login that the platform's dashboard confirms may renew the stored account. */
async function confirmedLogin(session: Session, signal: AbortSignal) {
  signal.throwIfAborted()
  const inspector = new CreatorSessionInspector('dayu', session)
  try {
    const cookies = await session.cookies.get({})
    const { ready } = await inspector.inspect(cookies)
    signal.throwIfAborted()
    return ready ? platformCookies('dayu', cookies) : undefined
  } finally {
    inspector.dispose()
  }
}
