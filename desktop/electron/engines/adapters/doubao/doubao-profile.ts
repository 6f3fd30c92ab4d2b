import { DOUBAO } from '../../../core/settings/engines.ts'
import type { EngineProfile } from '../engine-profile.ts'

export const DOUBAO_PROFILE: EngineProfile = {
  name: '豆包',
  url: DOUBAO.startAddress,
  hosts: DOUBAO.chatHosts,
  domains: DOUBAO.loginDomains,
  cookies: ['sessionid', 'sessionid_ss', 'sid_guard'],
  selectors: {
    composer: ['.tiptap.ProseMirror[contenteditable="true"]'],
    identity: [
      '[data-sidebar-footer-account-menu] [data-testid="chat_header_avatar_button"] + div > div:first-child > span',
      'nav [data-testid="chat_header_avatar_button"] + div > div:first-child > span',
      '[data-testid="user-avatar"]',
      '[class*="user-avatar"]',
    ],
    guest: ['[class*="login-btn-header"]'],
    assistant: [
      '[data-testid="receive_message"][data-message-role="assistant"]',
      '[data-testid="receive_message"]:not([data-message-role="user"])',
    ],
    user: ['[data-message-role="user"] [data-testid="message_text_content"]'],
    send: ['[data-testid="chat_input_send_button"]'],
    stop: ['[data-testid="chat_input_local_break_button"]'],
  },
  losesDeepLinks: true,
}
