/*
 * Keeps one login snapshot per AI engine in memory and answers the actions that change them. Every
 * change puts a new snapshot in place of the old one, and `engines` returns them in the order of
 * `ENGINE_KEYS`.
 */
import { isEngineKey } from '#bridge/monitor-selection.ts'
import type { EngineLoginSnapshot } from '#bridge/monitor-snapshots.ts'
import { ENGINE_KEYS, type EngineKey } from '#bridge/platforms.ts'
import { HOUR_MS } from '../../../domain/time/durations.ts'
import type { Answers, DemoRequest } from '../channel.ts'

const MESSAGES = { missing: '需要登录', waiting: '请在登录窗口完成登录', ready: '登录可用' }

/** The logins of the five AI engines. Monitoring and training share them. */
export function demoEngines(): Answers {
  // Starts with all three statuses, and with one login that has an expiry, 20 hours ahead.
  const logins: Record<EngineKey, EngineLoginSnapshot> = {
    deepseek: login('deepseek', 'ready', { lastSuccessAt: inHours(-3) }),
    doubao: login('doubao', 'ready', { lastSuccessAt: inHours(-3), authExpiresAt: inHours(20) }),
    qwen: login('qwen', 'ready'),
    ernie: login('ernie', 'waiting'),
    yuanbao: login('yuanbao', 'missing'),
  }
  // Without a status it is a check: the login stays and only `checkedAt` is renewed.
  const moveTo =
    (status?: keyof typeof MESSAGES) =>
    ({ engine }: DemoRequest) => {
      if (!isEngineKey(engine)) return null
      // A new status builds the snapshot afresh, so confirming `doubao` also empties its
      // `lastSuccessAt` and `authExpiresAt`.
      logins[engine] = status ? login(engine, status) : { ...logins[engine], checkedAt: inHours(0) }
      return logins[engine]
    }
  return {
    engines: () => ENGINE_KEYS.map((engine) => logins[engine]),
    login: moveTo('waiting'),
    confirm: moveTo('ready'),
    check: moveTo(),
    clear: moveTo('missing'),
  }
}

function login(
  engine: EngineKey,
  status: keyof typeof MESSAGES,
  more: Partial<EngineLoginSnapshot> = {},
): EngineLoginSnapshot {
  const savedAt = status === 'ready' ? inHours(0) : ''
  return {
    engine,
    status,
    message: MESSAGES[status],
    code: '',
    savedAt,
    checkedAt: savedAt,
    lastSuccessAt: '',
    authExpiresAt: '',
    canFocus: status === 'waiting',
    canConfirm: status === 'waiting',
    ...more,
  }
}

/**
 * Negative hours give a time in the past: -3 is three hours ago.
 */
const inHours = (hours: number) => new Date(Date.now() + hours * HOUR_MS).toISOString()
