import type { EngineScriptsSnapshot } from '#bridge/monitor-snapshots.ts'
import type { EngineKey } from '#bridge/platforms.ts'
import type { PackBinding, PageScripts } from '../../packs/page-pack.ts'
import { engineId } from '../catalogue/engine-catalogue.ts'
import type { MonitorRuntime } from '../page-contract.ts'
import { BUILTIN_MONITOR_RUNTIME } from './builtin-runtime.ts'

/** Pins one engine of a run to exact scripts, without holding them. */
export { packBinding as monitorScriptBinding } from '../../packs/page-pack.ts'

/** A pack runs only under the contract that it was built for. */
export const MONITOR_PAGE_CONTRACTS: Readonly<Record<EngineKey, number>> = Object.freeze({
  deepseek: 1,
  doubao: 1,
  qwen: 1,
  ernie: 1,
  yuanbao: 1,
})

export const MONITOR_FUNCTION_NAMES = [
  'pageProbe',
  'answerProbe',
  'focusComposer',
  'readComposer',
  'submitQuestion',
] as const
export type MonitorFunctionName = (typeof MONITOR_FUNCTION_NAMES)[number]

export interface MonitorPackContents {
  /** Where one is missing, the built-in function serves. */
  functions: Readonly<Partial<Record<MonitorFunctionName, { readonly source: string }>>>
  runtime: MonitorRuntime
}

export type MonitorScripts = PageScripts<MonitorPackContents>

export function builtinMonitorScripts(engine: string, sequence = 0): MonitorScripts {
  if (!engineId(engine)) throw new Error('未知 AI 引擎')
  return Object.freeze({
    platformKey: engine,
    contract: MONITOR_PAGE_CONTRACTS[engine],
    source: 'builtin',
    sequence,
    functions: Object.freeze({}),
    runtime: BUILTIN_MONITOR_RUNTIME[engine],
  })
}

/** What may be told of scripts: never their proof. */
export function publicMonitorScripts(
  scripts: PackBinding | EngineScriptsSnapshot,
): EngineScriptsSnapshot {
  const { platformKey, contract, source, sequence } = scripts
  const digest = scripts.source === 'pack' && { sha256: scripts.sha256 }
  return { platformKey, contract, source, sequence, ...digest }
}

export function isCurrentContract(engine: string, contract: number): boolean {
  return engineId(engine) && MONITOR_PAGE_CONTRACTS[engine] === contract
}
