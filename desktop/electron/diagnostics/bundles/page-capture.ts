import { isRecord } from '#bridge/shapes.ts'
import { membersOf } from '../../core/foreign-data.ts'
import type { PageFailureBundle } from './page-bundle.ts'

/** What a report says of the capture of its page, which may take longer than the report can wait. */

/** The capture that began with the failure. */
export function pendingCapture(input: unknown): Promise<unknown> | undefined {
  const { pageBundlePending } = detailsOf(input)
  return pageBundlePending instanceof Promise ? pageBundlePending : undefined
}

/** The report that goes ahead of the capture. */
export function pendingReport(input: unknown): unknown {
  return withDetails(input, { pageBundleCapture: 'pending' })
}

/** The report that follows once the capture has ended, with a bundle or without. */
export function captureReport(input: unknown, bundle: unknown): unknown {
  const { kind, channel, code } = membersOf(input)
  const monitoring = kind === 'operation' && channel === 'monitor'
  return {
    ...withDetails(input, {
      pageBundlePending: undefined,
      observation: true,
      captureTriggerCode: code,
      pageBundle: bundle ?? undefined,
      pageBundleCapture: bundle ? 'ready' : 'failed',
    }),
    code: monitoring ? 'MONITOR_SCENE_SNAPSHOT' : 'PUBLISH_SCENE_SNAPSHOT',
  }
}

/** The bundle that comes with a report, of which the report itself only holds the name. */
export function capturedBundle(input: unknown): PageFailureBundle | undefined {
  const { pageBundle } = detailsOf(input)
  const whole = isRecord(pageBundle) && Array.isArray(pageBundle.data)
  return whole ? (pageBundle as unknown as PageFailureBundle) : undefined
}

function withDetails(input: unknown, details: Record<string, unknown>): Record<string, unknown> {
  return { ...(input as object), details: { ...detailsOf(input), ...details } }
}

function detailsOf(input: unknown): Record<string, unknown> {
  return isRecord(input) && isRecord(input.details) ? input.details : {}
}
