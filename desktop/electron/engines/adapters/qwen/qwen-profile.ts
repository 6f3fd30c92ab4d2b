import { QWEN } from '../../../core/settings/engines.ts'
import type { EngineProfile } from '../engine-profile.ts'

export const QWEN_PROFILE: EngineProfile = {
  name: '通义千问',
  url: QWEN.startAddress,
  hosts: QWEN.chatHosts,
  domains: QWEN.loginDomains,
  cookies: ['login_aliyunid_ticket', 'cookie2', 'tongyi_sso_ticket'],
  selectors: {
    composer: [
      '[role="textbox"][contenteditable="true"]',
      'div[data-placeholder*="向千问提问"][contenteditable="true"]',
      '[data-placeholder*="向千问提问"][contenteditable="true"]',
    ],
    identity: [
      '.bg-pc-sidebar button > img + span > span:first-child',
      '[data-testid="user-avatar"]',
      '[class*="user-avatar"]',
      '[class*="UserAvatar"]',
    ],
    assistant: [
      '[data-message-role="assistant"]',
      '[data-role="assistant"]',
      '.chat-round #qk-markdown-react',
      '#qk-markdown-react',
    ],
    send: ['button[aria-label="发送消息"]'],
  },
  losesDeepLinks: true,
  homesAfterLostChallenge: ['/chat', '/chat/'].map((path) => new URL(path, QWEN.startAddress).href),
}
