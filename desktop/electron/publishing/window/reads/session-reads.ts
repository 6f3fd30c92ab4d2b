import type { CookiesGetFilter } from 'electron'
import { platformCookies } from '../../../accounts/login-rules/login-recognition.ts'
import { PLATFORM_AUTH_TARGETS } from '../../../accounts/login-rules/platform-targets.ts'
import type { BrowserCookie } from '../../../accounts/outside-windows/browser-cookie.ts'
import type { WindowAssistance } from '../assistance/window-assistance.ts'
import type { CommandRunner } from '../commands/command-runner.ts'
import type { ControlledWindow } from '../host/controlled-window.ts'
import type { PublishingSessionGuard } from '../host/session-guard.ts'

export async function hasCookies(
  controlled: ControlledWindow,
  names: readonly string[],
  filter: CookiesGetFilter = {},
): Promise<boolean> {
  controlled.assertLive()
  const cookies = await readCookies(controlled, filter)
  return names.every((wanted) => cookies.some(({ name }) => name === wanted))
}

interface SessionExport {
  controlled: ControlledWindow
  runner: CommandRunner
  sessionGuard: PublishingSessionGuard
  assistance: WindowAssistance | undefined
}

/** The login to store in place of the old one: a ready editor proves it, and it is the task's account. */
export async function verifiedSessionCookies({
  controlled,
  runner,
  sessionGuard,
  assistance,
}: SessionExport): Promise<BrowserCookie[] | undefined> {
  controlled.assertLive()
  if (!PLATFORM_AUTH_TARGETS[controlled.definition.platformKey].renewsLogin) return undefined
  const document = controlled.document()
  const { ready } = await runner.run('inspect')
  if (ready !== true && !assistance?.hasBoundEditor) return undefined
  await sessionGuard.assert()
  const cookies = await readCookies(controlled, {})
  controlled.assertLive()
  await sessionGuard.assert()
  return document.isCurrent() ? cookies : undefined
}

async function readCookies(
  { definition, session }: ControlledWindow,
  filter: CookiesGetFilter,
): Promise<BrowserCookie[]> {
  return platformCookies(definition.platformKey, await session.cookies.get(filter))
}
