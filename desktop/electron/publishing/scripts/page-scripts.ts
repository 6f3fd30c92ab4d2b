/** Which page functions, plan and runtime policy a task runs, and how the journal names them. */
import type { PlatformKey } from '#bridge/platforms.ts'
import { isRecord, isWhole } from '#bridge/shapes.ts'
import type { PageScripts } from '../../packs/page-pack.ts'
import { BUILTIN_PUBLISHING_WORKFLOWS, type PublishingWorkflow } from './publishing-workflow.ts'

/**
 * What the host expects of each platform's page functions; a pack runs only under the contract it
 * was built for. Health reports list the platforms in this order.
 */
export const PUBLISHING_PAGE_CONTRACTS: Readonly<Record<PlatformKey, number>> = Object.freeze({
  zhihu: 3,
  sohu: 4,
  netease: 3,
  xiaohongshu: 4,
  ctrip: 4,
  toutiao: 3,
  baijiahao: 3,
  dayu: 3,
  wechat_mp: 3,
  bilibili: 3,
  csdn: 3,
  douyin: 3,
})

/** Tasks that were bound before these platforms moved on may still run their pack. */
const EARLIER_CONTRACTS: Readonly<Partial<Record<PlatformKey, number>>> = {
  xiaohongshu: 3,
  sohu: 3,
  ctrip: 3,
}

export interface PackFunction {
  readonly source: string
}

export interface PublishingPackContents {
  /** Replacements; where one is missing, the built-in function serves. */
  functions: Readonly<{
    command?: PackFunction
    readPageData?: PackFunction
    runtimeState?: PackFunction
    isolated?: Readonly<Record<string, PackFunction>>
  }>
  workflow?: PublishingWorkflow
  runtime?: unknown
}

export type PublishingScripts = PageScripts<PublishingPackContents>

/** All that snapshots and diagnostics tell of a task's scripts. */
export interface PageScriptMetadata {
  source: 'builtin' | 'pack'
  sequence: number
}

export function acceptsBoundPageContract(platformKey: string, contract: number): boolean {
  if (!Object.hasOwn(PUBLISHING_PAGE_CONTRACTS, platformKey)) return false
  const key = platformKey as PlatformKey
  return (
    isWhole(contract, 1) &&
    (contract === PUBLISHING_PAGE_CONTRACTS[key] || contract === EARLIER_CONTRACTS[key])
  )
}

export function builtinPageScripts(platformKey: PlatformKey, sequence = 0): PublishingScripts {
  return Object.freeze({
    platformKey,
    contract: PUBLISHING_PAGE_CONTRACTS[platformKey],
    source: 'builtin',
    sequence,
    functions: Object.freeze({}),
    workflow: BUILTIN_PUBLISHING_WORKFLOWS[platformKey],
  })
}

export { packBinding as pageScriptBinding } from '../../packs/page-pack.ts'

export function pageScriptMetadata(value: unknown): PageScriptMetadata | undefined {
  if (!isRecord(value)) return undefined
  const { source, sequence } = value
  const known = source === 'builtin' || source === 'pack'
  return known && isWhole(sequence, 0) ? { source, sequence } : undefined
}
