/*
 * Describes DeepSeek's chat page as data: addresses and hosts from the shared settings, cookie
 * names, and CSS selectors for the parts of the page. A user's message is found by exclusion, as a
 * .ds-message that holds neither an answer's markdown nor any reasoning.
 */
import { DEEPSEEK } from '../../../core/settings/engines.ts'
import type { EngineProfile } from '../engine-profile.ts'

export const DEEPSEEK_PROFILE: EngineProfile = {
  name: 'DeepSeek',
  url: DEEPSEEK.startAddress,
  hosts: DEEPSEEK.chatHosts,
  domains: DEEPSEEK.loginDomains,
  cookies: ['ds_session_id', 'userToken', 'token'],
  selectors: {
    composer: ['textarea[placeholder*="给 DeepSeek"]'],
    identity: ['._2afd28d > ._9d8da05', '.ds-avatar', '[data-testid="user-avatar"]'],
    guest: ['.ds-sign-in-form'],
    assistant: [
      '.ds-assistant-message-main-content',
      '[data-role="assistant"]',
      '.ds-message .ds-markdown',
    ],
    user: [
      '.ds-message:not(:has(.ds-markdown,.ds-think-content,[class*="thinking"],[class*="reasoning"]))',
    ],
    send: [
      'div[role="button"].ds-button.ds-button--primary:not([aria-label*="登录"]):not([aria-label*="注册"])',
    ],
    stop: ['[data-testid="stop-generating-button"]'],
  },
}
