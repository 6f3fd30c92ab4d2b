import { ERNIE } from '../../../core/settings/engines.ts'
import type { EngineProfile } from '../engine-profile.ts'

export const ERNIE_PROFILE: EngineProfile = {
  name: '文心一言',
  url: ERNIE.startAddress,
  hosts: ERNIE.chatHosts,
  domains: ERNIE.loginDomains,
  cookies: ['BDUSS', 'BDUSS_BFESS', 'STOKEN'],
  selectors: {
    composer: ['#chat-textarea'],
    identity: ['.chat-aside-user-info', '.chat-aside-avatar:not(.chat-aside-avatar-default)'],
    guest: ['.chat-aside-user-mask.unlogin'],
    assistant: [
      '.conversation-flow-answer-container',
      '.chat-search-answer-generate',
      '.cs-answer-container',
      '.conversation-flow-answer-container > .answer-box.last-answer-box',
      '.answer-box.last-answer-box',
    ],
    send: ['#ci-submit-button-ai', '.ci-submit-button'],
  },
  plainAddress: withoutEntryFlag,
}

function withoutEntryFlag(address: URL): URL {
  const flags = address.searchParams.getAll('enter_type')
  const isConversation =
    address.origin === new URL(ERNIE.startAddress).origin &&
    /^\/search\/\d+$/u.test(address.pathname)
  if (!isConversation || flags.length !== 1 || flags[0] !== 'chat_url') return address
  const plain = new URL(address)
  plain.searchParams.delete('enter_type')
  return plain
}
