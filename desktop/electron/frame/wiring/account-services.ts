import { join } from 'node:path'
import { safeStorage, session } from 'electron'
import type { AccountCallOptions } from '../../accounts/account-call.ts'
import { CredentialVault } from '../../accounts/vault/credential-vault.ts'
import { readLegacyPlatformAccountIdentity } from '../../accounts/inquiry/legacy-account-identity.ts'
import { createLoginInspector } from '../../accounts/inquiry/login-inspector.ts'
import { registerPlatformAuthBridge } from '../../accounts/platform-auth-bridge.ts'
import { PlatformAuthManager } from '../../accounts/binding/platform-auth-manager.ts'
import {
  createPlatformAuthWindow,
  type AuthWindowOptions,
} from '../../accounts/binding/platform-auth-window.ts'
import { PlatformLoginCheck } from '../../accounts/checks/platform-login-check.ts'
import {
  runQualificationProbe,
  type ProbedAccount,
} from '../../accounts/checks/qualification-probe.ts'
import { outsideSessions } from '../../accounts/outside-windows/outside-sessions.ts'
import { createPlatformPublishPageWindow } from '../../accounts/manual-pages/platform-page-window.ts'
import { PlatformPublishPages } from '../../accounts/manual-pages/platform-publish-pages.ts'
import { readPlatformProfileName } from '../../accounts/inquiry/profile-readers.ts'
import { ASSISTANCE_TOOLS } from '../../assist/assistance-tools.ts'
import type { SenderRule } from '../../core/bridge-sender.ts'
import type { DiagnosticsBridge } from '../../diagnostics/diagnostics-bridge.ts'
import { observePage } from '../../publishing/window/observation/page-observation.ts'
import { PLATFORMS } from '../platforms.ts'
import type { ChannelRegistrar } from './update-guard.ts'

export interface AccountServicesOptions extends SenderRule {
  ipc: ChannelRegistrar
  userData: string
  apiBase: string
  diagnostics: DiagnosticsBridge
  endPublishing: AccountCallOptions['endPublishing']
}

/** The user's logins on the content platforms: bound in windows of their own, kept in the vault. */
export interface AccountServices {
  vault: CredentialVault
  manager: PlatformAuthManager
  loginCheck: PlatformLoginCheck
  channel: ReturnType<typeof registerPlatformAuthBridge>
}

const LOGIN_WINDOWS = {
  createInspector: createLoginInspector,
  readProfileName: readPlatformProfileName,
  observePage,
  assistance: ASSISTANCE_TOOLS,
}

export function buildAccountServices(options: AccountServicesOptions): AccountServices {
  const { ipc, userData, apiBase, allowedSenders, devUrl, diagnostics } = options
  const { executionFailure, observedFetch, capturePlatformPageFailure } = diagnostics
  const vault = new CredentialVault({
    root: join(userData, 'platform-credentials'),
    encryption: safeStorage,
  })
  const sessions = outsideSessions
  const createPopup = (popup: AuthWindowOptions, display?: { show?: boolean }) =>
    createPlatformAuthWindow(LOGIN_WINDOWS, popup, display)
  const editors = Object.fromEntries(
    PLATFORMS.map((platform) => [platform.platformKey, platform.qualificationEditor]),
  )
  const runQualification = (account: ProbedAccount) => runQualificationProbe({ editors }, account)

  const manager = new PlatformAuthManager({
    vault,
    createPopup,
    pollMs: 1500,
    readLegacyIdentity: (login) =>
      readLegacyPlatformAccountIdentity(
        { sessions, userAgent: session.defaultSession.getUserAgent() },
        login,
      ),
    onDiagnostic: executionFailure,
  })
  const loginCheck = new PlatformLoginCheck({
    vault,
    createPopup,
    runQualification,
    sessions,
    getUserAgent: () => session.defaultSession.getUserAgent(),
    onDiagnostic: executionFailure,
    apiBase,
    fetch: observedFetch,
  })
  const publishPages = new PlatformPublishPages({
    vault,
    createWindow: (page) =>
      createPlatformPublishPageWindow({
        ...page,
        // Taken now, so that later failures of the window belong to the call that opened it.
        onNavigationFailure: capturePlatformPageFailure(),
      }),
  })
  const channel = registerPlatformAuthBridge({
    ipc,
    allowedSenders,
    devUrl,
    apiBase,
    fetch: observedFetch,
    vault,
    manager,
    publishPages,
    endPublishing: options.endPublishing,
    runQualification,
  })
  return { vault, manager, loginCheck, channel }
}
