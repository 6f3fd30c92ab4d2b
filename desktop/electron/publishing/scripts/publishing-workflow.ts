/**
 * A plan orders the steps in which an adapter prepares an editor and bounds its waits. It adds no
 * behaviour: the publish click and all checks of identity run outside of it.
 */
import { PLATFORM_KEYS, type PlatformKey } from '#bridge/platforms.ts'
import { hasExactKeys, isRecord, isWhole } from '#bridge/shapes.ts'
import { CodedError } from '../publishing-error.ts'
import {
  PLATFORM_PLANS,
  WAIT_LIMITS_MS,
  type PlatformPlan,
  type WorkflowStep,
  type WorkflowWait,
} from './builtin-workflows.ts'

const SHORTEST_WAIT_MS = 1000

export type StepOf<Key extends PlatformKey> = (typeof PLATFORM_PLANS)[Key]['steps'][number]
export type WaitOf<Key extends PlatformKey> = keyof (typeof PLATFORM_PLANS)[Key]['waits']

export interface PublishingWorkflow<Key extends PlatformKey = PlatformKey> {
  readonly schema: 1
  readonly steps: readonly StepOf<Key>[]
  /** In milliseconds. */
  readonly waits: Readonly<Record<WaitOf<Key> | WaitOf<PlatformKey>, number>>
}

/** The first contract under which a platform's packs carry a plan. */
const PUBLISHING_WORKFLOW_CONTRACTS = byPlatform((key) => (key === 'toutiao' ? 2 : 3))

export const BUILTIN_PUBLISHING_WORKFLOWS = byPlatform((key) => {
  const { steps, waits } = PLATFORM_PLANS[key]
  return parsePlan(key, { schema: 1, steps, waits })
})

/** A copy of a pack's plan, or nothing for a pack from before there were plans. */
export function validatePublishingWorkflow(
  platformKey: string,
  value: unknown,
  contract?: number,
): PublishingWorkflow | undefined {
  const key = knownPlatform(platformKey)
  const firstContract = PUBLISHING_WORKFLOW_CONTRACTS[key]
  const packContract = contract ?? firstContract
  if (!isWhole(packContract, 1)) throw invalidPlan()
  if (packContract >= firstContract) return parsePlan(key, value)
  if (value !== undefined) throw invalidPlan()
  return undefined
}

/** The plan that a task runs. A pack that a task is bound to must carry a whole one. */
export function taskPublishingWorkflow<Key extends PlatformKey>(
  platformKey: Key,
  pageScripts?: { source: string; platformKey: string; workflow?: unknown },
): PublishingWorkflow<Key> {
  const builtin = BUILTIN_PUBLISHING_WORKFLOWS[knownPlatform(platformKey)]
  if (pageScripts?.source !== 'pack') return builtin as PublishingWorkflow<Key>
  if (pageScripts.platformKey !== platformKey) throw invalidPlan()
  return parsePlan(platformKey, pageScripts.workflow)
}

/** Runs the steps one after another. A stop takes effect between two of them. */
export async function runPublishingWorkflow<Key extends PlatformKey>(
  platformKey: Key,
  workflow: PublishingWorkflow<Key>,
  handlers: Readonly<Record<StepOf<Key>, () => unknown>>,
  signal?: AbortSignal,
): Promise<void> {
  const { steps } = parsePlan(platformKey, workflow)
  const handled = (step: StepOf<Key>) =>
    Object.hasOwn(handlers, step) && typeof handlers[step] === 'function'
  if (!steps.every(handled)) throw invalidPlan()
  signal?.throwIfAborted()
  for (const step of steps) {
    await handlers[step]()
    signal?.throwIfAborted()
  }
}

function parsePlan<Key extends PlatformKey>(key: Key, value: unknown): PublishingWorkflow<Key> {
  const plan: PlatformPlan = PLATFORM_PLANS[knownPlatform(key)]
  if (!isRecord(value) || !hasExactKeys(value, ['schema', 'steps', 'waits'])) throw invalidPlan()
  const { schema, steps, waits } = value
  if (schema !== 1 || !isOrderOf(plan, steps) || !areWaitsOf(plan, waits)) throw invalidPlan()
  return Object.freeze({
    schema,
    steps: Object.freeze([...steps]),
    waits: Object.freeze({ ...waits }),
  }) as PublishingWorkflow<Key>
}

function isOrderOf(plan: PlatformPlan, steps: unknown): steps is WorkflowStep[] {
  if (!Array.isArray(steps) || steps.length !== plan.steps.length) return false
  if (!plan.dependencies) return plan.steps.every((step, index) => steps[index] === step)
  return (
    plan.steps.every((step) => steps.includes(step)) &&
    plan.dependencies.every(([earlier, later]) => steps.indexOf(earlier) < steps.indexOf(later))
  )
}

function areWaitsOf(plan: PlatformPlan, waits: unknown): waits is Record<string, number> {
  const names = Object.keys(plan.waits) as WorkflowWait[]
  const limits = { ...WAIT_LIMITS_MS, ...plan.waitLimits }
  return (
    isRecord(waits) &&
    hasExactKeys(waits, names) &&
    names.every((name) => isWhole(waits[name], SHORTEST_WAIT_MS, limits[name]))
  )
}

function knownPlatform(platformKey: string): PlatformKey {
  if (!Object.hasOwn(PLATFORM_PLANS, platformKey)) throw invalidPlan()
  return platformKey as PlatformKey
}

function byPlatform<T>(valueOf: (key: PlatformKey) => T): Readonly<Record<PlatformKey, T>> {
  const entries = PLATFORM_KEYS.map((key) => [key, valueOf(key)])
  return Object.freeze(Object.fromEntries(entries) as Record<PlatformKey, T>)
}

function invalidPlan(): CodedError {
  return new CodedError('PUBLISHING_WORKFLOW_INVALID', '发布流程包无效，请更新客户端或核对脚本包')
}
