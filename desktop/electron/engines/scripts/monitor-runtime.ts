/*
 * Turns unknown data into the settings for following an engine's page, or throws at the first
 * breach, so a caller gets a complete runtime or none. At each level the exact set of members is
 * demanded first and the values are checked after that. The built-in settings and those of packs
 * both pass through here.
 */
import { isText, isWhole } from '#bridge/shapes.ts'
import { isEnginePage } from '../catalogue/engine-catalogue.ts'
import { SELECTOR_KEYS, type EngineSelectors, type MonitorRuntime } from '../page-contract.ts'
import { demand, exactMembers } from './pack-rules.ts'

/** A copy that nobody can change. Throws an uncoded error for anything out of bounds. */
export function validateMonitorRuntime(engine: string, value: unknown): MonitorRuntime {
  const runtime = exactMembers(value, [
    'url',
    'enterToSend',
    'selectors',
    'authentication',
    'timing',
  ])
  const { url, enterToSend } = runtime
  // The address must be a page of this very engine; a valid address elsewhere, or on its login
  // host, is refused.
  demand(isText(url, 1, 2048) && isEnginePage(engine, url) && typeof enterToSend === 'boolean')
  const selectors = exactMembers(runtime.selectors, SELECTOR_KEYS)
  // No selector list may be empty, unlike the login hints below, which may hold nothing.
  const lists = SELECTOR_KEYS.map((key) => [
    key,
    parseTexts(selectors[key], { least: 1, most: 40, chars: 512 }),
  ])
  const hints = exactMembers(runtime.authentication, ['cookieNames', 'storageKeys'])
  const hintLimits = { least: 0, most: 80, chars: 256 }
  const timing = exactMembers(runtime.timing, ['timeoutMs', 'settleMs', 'pollMs', 'readyMs'])
  return Object.freeze({
    url,
    enterToSend,
    selectors: Object.freeze(Object.fromEntries(lists) as EngineSelectors),
    authentication: Object.freeze({
      cookieNames: parseTexts(hints.cookieNames, hintLimits),
      storageKeys: parseTexts(hints.storageKeys, hintLimits),
    }),
    timing: Object.freeze({
      timeoutMs: parseDuration(timing.timeoutMs, 5000, 300_000),
      settleMs: parseDuration(timing.settleMs, 500, 10_000),
      pollMs: parseDuration(timing.pollMs, 200, 3000),
      readyMs: parseDuration(timing.readyMs, 1000, 30_000),
    }),
  })
}

function parseTexts(
  value: unknown,
  { least, most, chars }: Record<'least' | 'most' | 'chars', number>,
): readonly string[] {
  demand(Array.isArray(value) && isWhole(value.length, least, most))
  // Mapping makes a new array, so freezing it leaves the caller's alone, and later changes to that
  // one don't reach the runtime.
  const texts = value.map((text: unknown) => {
    demand(isText(text, 1, chars) && !text.includes('\0'))
    return text
  })
  return Object.freeze(texts)
}

/**
 * Both bounds are allowed: for pollMs, 200 passes and 199 is refused.
 */
function parseDuration(value: unknown, leastMs: number, mostMs: number): number {
  demand(isWhole(value, leastMs, mostMs))
  return value
}
