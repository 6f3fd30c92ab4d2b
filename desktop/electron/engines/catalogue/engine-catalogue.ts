import { ENGINE_KEYS, type EngineKey } from '#bridge/platforms.ts'
import { oneOf } from '#bridge/shapes.ts'
import { isWithinDomains, parseSecureAddress } from '../../core/outside-address.ts'
import { engineFail } from '../engine-failure.ts'
import { DEEPSEEK_PROFILE } from '../adapters/deepseek/deepseek-profile.ts'
import { DOUBAO_PROFILE } from '../adapters/doubao/doubao-profile.ts'
import type { EngineProfile } from '../adapters/engine-profile.ts'
import { ERNIE_PROFILE } from '../adapters/ernie/ernie-profile.ts'
import { QWEN_PROFILE } from '../adapters/qwen/qwen-profile.ts'
import { YUANBAO_PROFILE } from '../adapters/yuanbao/yuanbao-profile.ts'

/** Owners, jobs, runs, devices, requests and records go by the same rule as in publishing. */
export { isPublishId as nativeId } from '#bridge/identifiers.ts'

export const ENGINE_TARGETS: Readonly<Record<EngineKey, EngineProfile>> = Object.freeze({
  deepseek: DEEPSEEK_PROFILE,
  doubao: DOUBAO_PROFILE,
  qwen: QWEN_PROFILE,
  ernie: ERNIE_PROFILE,
  yuanbao: YUANBAO_PROFILE,
})

export const engineId = oneOf(ENGINE_KEYS)

export function parseEngine(value: unknown): EngineKey {
  return engineId(value) ? value : engineFail('ENGINE_INVALID', '未知 AI 引擎')
}

/** Whether an address is the engine's: within its login domains or, without `login`, a chat page. */
export function engineNavigation(engine: unknown, address: unknown, login = true): boolean {
  const url = typeof address === 'string' ? parseSecureAddress(address) : undefined
  if (!url || !engineId(engine)) return false
  const { hosts, domains } = ENGINE_TARGETS[engine]
  return login ? isWithinDomains(url.hostname, domains) : hosts.includes(url.hostname)
}

export function isEnginePage(engine: unknown, address: unknown): address is string {
  return engineNavigation(engine, address, false)
}

/** Whether a text is an origin and nothing more. */
export function isOrigin(value: unknown): value is string {
  return typeof value === 'string' && URL.canParse(value) && new URL(value).origin === value
}
