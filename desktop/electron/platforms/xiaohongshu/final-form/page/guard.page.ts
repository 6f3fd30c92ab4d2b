import { defineSlot, findSlot } from '../../shared/page/slot.ts'
import type { XiaohongshuFinalGuardStatus } from '../final-form-contract.ts'
import { isOnCreatorHost } from '../final-form-rules.ts'
import { hasDocument } from './form-parts.ts'
import { PublishGuard } from './publish-guard.ts'

const SLOT = '__vyrXhsFinalFormBlockV2'
/** That guard could only block: behind it no permit would get through. */
const EARLIER_SLOT = '__vyrXhsFinalFormBlockV1'

const INSTALL = ['install', 'final-form-guard-install']
const STATUS = ['status', 'final-form-guard-status']
const HANDLED = ['final-form-guard-arm', 'final-form-guard-revoke', 'final-form-guard-intent']

interface GuardSlot {
  version: number
  inspect?: () => object
  handle: (command: string, input: unknown) => object
}

export default function xiaohongshuFinalFormGuardCommand(command: string, input?: unknown): object {
  if (![...INSTALL, ...STATUS, ...HANDLED].includes(command)) return refused('unsupported-command')
  if (!isOnCreatorHost(location.href)) return refused('unsupported-origin')
  const slot: GuardSlot | 'conflict' | undefined = findSlot<GuardSlot['handle']>(
    globalThis,
    SLOT,
    2,
  )
  if (EARLIER_SLOT in globalThis || slot === 'conflict') return refused('guard-state-conflict')
  if (!slot) return INSTALL.includes(command) ? install() : refused('not-installed')
  if (typeof slot.inspect !== 'function') return refused('guard-state-conflict')
  return HANDLED.includes(command) ? slot.handle(command, input) : slot.inspect()
}

function install(): XiaohongshuFinalGuardStatus {
  if (!hasDocument()) return refused('document-unavailable')
  const guard = new PublishGuard()
  guard.listen()
  defineSlot(globalThis, SLOT, {
    version: 2,
    inspect: () => guard.status(),
    handle(command, input) {
      if (command === 'final-form-guard-intent') return guard.intent()
      if (command === 'final-form-guard-arm') guard.arm(input)
      else guard.revoke('permit-revoked')
      return guard.status()
    },
  } satisfies GuardSlot)
  return guard.status()
}

function refused(reason: string): XiaohongshuFinalGuardStatus {
  return {
    installed: false,
    bindingMatches: false,
    hostState: 'unknown',
    allowPublish: false,
    blockedEvents: 0,
    lastBlockReason: null,
    reason,
  }
}
