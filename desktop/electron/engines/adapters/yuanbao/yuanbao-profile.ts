import { YUANBAO } from '../../../core/settings/engines.ts'
import type { EngineProfile } from '../engine-profile.ts'

export const YUANBAO_PROFILE: EngineProfile = {
  name: '腾讯元宝',
  url: YUANBAO.startAddress,
  hosts: YUANBAO.chatHosts,
  domains: YUANBAO.loginDomains,
  parentCookieDomain: YUANBAO.parentCookieDomain,
  cookies: ['hy_user', 'hy_token', 'hy_login_type', 'uin', 'skey'],
  selectors: {
    composer: ['.ql-editor[contenteditable="true"]'],
    identity: ['.yb-nav__user', '.yb-common-nav__ft__avatar'],
    guest: ['.agent-dialogue__tool__login'],
    assistant: [
      '.agent-chat__list__item--ai',
      '.agent-chat__bubble--ai',
      '.hyc-common-markdown.hyc-common-markdown-style',
      '.hyc-common-markdown',
    ],
    user: [
      '[data-conv-speaker="human"] .hyc-content-text',
      '.agent-chat__bubble--human .hyc-content-text',
    ],
    send: [
      '#yuanbao-send-btn',
      '[data-new-input-control="send"] [aria-label="发送"]',
      '[class*="SendButton_sendButton"]',
      '.agent-dialogue__input--send',
      '[class*="send-btn"]',
      '[role="button"][aria-label="发送"]',
      'div[aria-label="发送"]',
    ],
  },
}
