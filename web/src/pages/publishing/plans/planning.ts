import type {
  LiveAccount,
  PlanOperation,
  PublishingPlansSnapshot,
  Versioned,
} from '#bridge/publishing-plans.ts'
import { isRecord, oneOf } from '#bridge/shapes.ts'
import { ensure, listOf, recordOf } from '../../../contracts/readers.ts'
import { platformDisplayName } from '../../../domain/platform-catalogue.ts'
import { callFacet, desktopBridge } from '../../../session/bridge.ts'
import { clientToken } from '../../../session/session-store.ts'

export const PLANNING_POLL_MS = 15_000

export const PLAN_STATE_LABELS = {
  unconfirmed: '入队结果待核实',
  expired: '已到期',
  completed: '已完成轮次',
  enabled: '已启用',
  paused: '已暂停',
}

export function supportsPlanning(): boolean {
  return desktopBridge()?.publishing?.planning !== undefined && clientToken() !== ''
}

/** The host checks its own records; this only tells one that speaks of plans in another way. */
const isSnapshot = recordOf({
  version: oneOf([1]),
  plans: listOf(isRecord, 20),
  groups: listOf(isRecord),
})

/** Every request answers with all groups and plans as they are afterwards. */
export async function callPlanning(request: PlanOperation): Promise<PublishingPlansSnapshot> {
  const data = await callFacet(desktopBridge()!.publishing.planning(clientToken(), request))
  ensure(isSnapshot(data), '本机周期计划响应无法核对')
  return data
}

export const versionOf = ({ id, version }: Versioned): Versioned => ({ id, version })

export function memberLabel({ platformKey, accountName }: LiveAccount): string {
  return `${platformDisplayName(platformKey)} · ${accountName}`
}
